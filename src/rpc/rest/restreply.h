// The form of REST requests and answers, shared by all routes.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "rpc/http/httprequest.h"

class CDataStream;
class UniValue;
class uint256;

// Chosen by the suffix of the request.
enum class RESTFormat { UNDEF, BINARY, HEX, JSON };

// Splits "parameters.suffix". An unknown suffix stays part of the parameters.
RESTFormat ParseRESTDataFormat(std::string& params, const std::string& path);
std::string AvailableRESTDataFormats();

std::vector<std::string> SplitPath(const std::string& path);
// Accepts exactly 64 hex digits.
bool ParseRESTHash(const std::string& text, uint256& hash);

// Each of these answers the request and tells whether the answer was a success.
bool RESTErrorReply(HTTPRequest* req, int status, const std::string& message);
bool RESTFormatErrorReply(HTTPRequest* req);
bool RESTJSONReply(HTTPRequest* req, const std::function<UniValue()>& json);
// In the format asked for. Only the form that is needed is made.
bool RESTReply(HTTPRequest* req, RESTFormat format, const std::function<CDataStream()>& bytes,
               const std::function<UniValue()>& json);

// False after answering that the node is still starting.
bool CheckRESTWarmup(HTTPRequest* req);
