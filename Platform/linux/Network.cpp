/*
 * Reads an address with libcurl, which is opened at run time instead of being linked. readUrl()
 * sets the options on a fresh handle, runs the transfer and returns either the bytes with the
 * status or an error with its text. Meanwhile receive() gathers the bytes in a Download on the
 * stack of readUrl(), which works because perform() returns only when the transfer is over.
 */
#include "Platform/Network.h"

#include <algorithm>
#include <curl/curl.h>
#include <dlfcn.h>
#include <limits>
#include <memory>

namespace platform {

namespace {

// The library is loaded when a page is read for the first time: a plug-in that reads none starts without it.
class Curl {
public:
    static const Curl& shared() {
        // Made once, even if several threads come together. If loading fails it isn't tried again
        // while the program runs.
        static const Curl curl;
        return curl;
    }

    explicit operator bool() const { return _isReady; }

    // The types come from the header of the library, so the compiler checks calls even though the
    // functions are found at run time.
    decltype(&curl_easy_init) makeHandle = nullptr;
    decltype(&curl_easy_setopt) setOption = nullptr;
    decltype(&curl_easy_perform) perform = nullptr;
    decltype(&curl_easy_getinfo) getInfo = nullptr;
    decltype(&curl_easy_cleanup) freeHandle = nullptr;
    decltype(&curl_easy_strerror) errorText = nullptr;
    decltype(&curl_slist_append) appendToList = nullptr;
    decltype(&curl_slist_free_all) freeList = nullptr;

private:
    Curl() {
        // The second name is tried only if the first can't be loaded.
        for (const char* name : {"libcurl-gnutls.so.4", "libcurl.so.4"})
            if (!_library)
                _library = dlopen(name, RTLD_NOW | RTLD_LOCAL);
        decltype(&curl_global_init) initialize = nullptr;
        // Stops at the first function that is missing. The library is initialized last, when all
        // the others are there.
        _isReady = _library && find(initialize, "curl_global_init") && find(makeHandle, "curl_easy_init") &&
                   find(setOption, "curl_easy_setopt") && find(perform, "curl_easy_perform") &&
                   find(getInfo, "curl_easy_getinfo") && find(freeHandle, "curl_easy_cleanup") &&
                   find(errorText, "curl_easy_strerror") && find(appendToList, "curl_slist_append") &&
                   find(freeList, "curl_slist_free_all") && initialize(CURL_GLOBAL_DEFAULT) == CURLE_OK;
    }

    template <typename Function>
    bool find(Function& function, const char* name) {
        function = reinterpret_cast<Function>(dlsym(_library, name));
        return function != nullptr;
    }

    void* _library = nullptr;
    bool _isReady = false;
};

struct Download {
    std::string bytes;
    size_t largestSize;
    bool isTooLarge = false;
};

// The unnamed size is always 1 in libcurl, so length alone is the number of bytes.
size_t receive(const char* bytes, size_t, size_t length, void* context) noexcept {
    auto& download = *static_cast<Download*>(context);
    // The bytes held never exceed the limit, so the difference can't wrap. With a limit of 100 and
    // 90 held, 10 more are taken and 11 are refused.
    download.isTooLarge = length > download.largestSize - download.bytes.size();
    if (download.isTooLarge)
        return 0; // ends the transfer
    download.bytes.append(bytes, length);
    return length;
}

long toLong(Milliseconds timeout) {
    // 0 means no limit.
    return timeout == forever ? 0 : std::clamp<long>(timeout.count(), 1, std::numeric_limits<int>::max());
}

CURLcode setOptions(CURL* handle, const NetworkRequest& request, const curl_slist* headers, Download& download) {
    CURLcode error = CURLE_OK;
    // After the first failure the remaining options are skipped, and that error is returned.
    // Numbers must be passed as long, since setOption takes a variable argument and can't convert
    // them.
    const auto set = [&](CURLoption option, auto value) {
        if (error == CURLE_OK)
            error = Curl::shared().setOption(handle, option, value);
    };
    // A request that starts encrypted can't be redirected to an unencrypted address. Local files
    // can be asked for directly, but no redirection leads to them.
    const bool isSecure = request.url.starts_with("https:");
    set(CURLOPT_URL, request.url.c_str());
    set(CURLOPT_PROTOCOLS_STR, "http,https,file");
    set(CURLOPT_REDIR_PROTOCOLS_STR, isSecure ? "https" : "http,https");
    set(CURLOPT_FOLLOWLOCATION, 1L);
    set(CURLOPT_MAXREDIRS, 10L);
    set(CURLOPT_USERAGENT, request.agentText.c_str());
    set(CURLOPT_HTTPHEADER, headers);
    set(CURLOPT_TIMEOUT_MS, toLong(request.timeout));
    set(CURLOPT_NOSIGNAL, 1L); // signals belong to the host
    set(CURLOPT_WRITEFUNCTION, &receive);
    set(CURLOPT_WRITEDATA, &download);
    return error;
}

NetworkReply failure(CURLcode error, const char* text) { return {.error = error, .errorText = text}; }

} // namespace

NetworkReply readUrl(const NetworkRequest& request) {
    const Curl& curl = Curl::shared();
    if (!curl)
        return failure(CURLE_FAILED_INIT, "The library that reads from the network is missing.");
    const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> handle(curl.makeHandle(), curl.freeHandle);
    if (!handle)
        return failure(CURLE_FAILED_INIT, curl.errorText(CURLE_FAILED_INIT));
    // Asks caches on the way for a fresh page. libcurl doesn't copy the list, so it must live
    // until the transfer is over.
    const std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> pastCaches(
        curl.appendToList(curl.appendToList(nullptr, "Cache-Control: no-cache"), "Pragma: no-cache"), curl.freeList);

    Download download = {.largestSize = request.largestReply};
    CURLcode error = setOptions(handle.get(), request, pastCaches.get(), download);
    if (error == CURLE_OK)
        error = curl.perform(handle.get());
    // libcurl only reports that receive() didn't take the bytes; this puts the real reason in its
    // place.
    if (download.isTooLarge)
        error = CURLE_FILESIZE_EXCEEDED;
    if (error != CURLE_OK)
        return failure(error, curl.errorText(error));

    // getInfo writes a long, so an int won't do here. An answer such as 404 isn't an error: it
    // comes back with its bytes and this status.
    long status = 0;
    curl.getInfo(handle.get(), CURLINFO_RESPONSE_CODE, &status);
    return {.bytes = std::move(download.bytes), .status = static_cast<int>(status)};
}

} // namespace platform
