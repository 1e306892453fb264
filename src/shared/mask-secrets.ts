// Field names of tokens, cookies and credentials. The first group also matches as the suffix of a longer
// name (`uptoken`, `txSecret`), the second only as a whole word, because `sid` is also in `reside`.
const endings = 'token|authorization|password|passwd|secret|cookie|signature|credentials?|user_?sig'
const words = 'auth|auth_?key|set-auth|sid|sessionid|pwd|crypt|mc|(?:oss)?access_?key(?:_?id)?|push_?url'

// Quotes are escaped in nested JSON, and appear as %22 in URLs.
const quote = `\\\\*["']|%22`
// Names match only at word boundaries, or long runs of base64 would be very slow.
const name = `(?<![\\w-])(?:[\\w-]*(?:${endings})|(?:${words}))`
const separator = `(?:${quote})?\\s*(?:[:=]|%3A|%3D)\\s*`
const quoted = `(?<open>${quote}).*?(?<!\\\\)\\k<open>`
const bare = `(?:${quote})?(?:(?:Bearer|Basic)\\s+)?[^\\s&;,"'<>(){}\\]]+`
const namedSecret = new RegExp(`(${name}${separator})(?!null|undefined)(?:${quoted}|${bare})`, 'gi')

const cookieHeader = /((?:^|[\s{,])(?:set-)?cookie: ?)(?!["'[])[^\n]+/gi
const bearer = /\b(Bearer|Basic)\s+[\w.~+/=-]{6,}/g
const webToken = /\beyJ[\w-]+\.[\w-]+\.[\w-]*/g
/** Access key, signature and policy of an object-storage upload. */
const uploadToken = /(?<![\w-])[\w-]{16,}:[\w-]{27,}={0,2}:[\w-]{16,}={0,2}/g
/** A push address lets anybody broadcast as the teacher. */
const pushAddress = /\b((?:rtmps?|srt|webrtc|artc):\/\/)[^\s"'\\<>]+/gi

/** Masks everything in a log line that could be used to sign in, upload or broadcast as the teacher. */
export function maskSecrets(line: string): string {
  return line
    .replace(pushAddress, '$1***')
    .replace(cookieHeader, '$1***')
    .replace(namedSecret, '$1***')
    .replace(bearer, '$1 ***')
    .replace(webToken, '***')
    .replace(uploadToken, '***')
}
