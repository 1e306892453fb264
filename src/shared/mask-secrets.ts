// Names under which tokens, cookies and credentials travel. The first kind also counts at the end of a
// longer name (`uptoken`, `txSecret`), the second only by itself, for `sid` also ends `reside`.
const endings = 'token|authorization|password|passwd|secret|cookie|signature|credentials?|user_?sig'
const words = 'auth|auth_?key|set-auth|sid|sessionid|pwd|crypt|(?:oss)?access_?key(?:_?id)?|push_?url'

// Quotes come escaped where JSON stands inside JSON, and as %22 inside an address.
const quote = `\\\\*["']|%22`
// A name is looked for only where a word begins, or long runs of base64 would take forever.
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
/** Whoever knows a push address can broadcast in the teacher's place. */
const pushAddress = /\b((?:rtmps?|srt|webrtc|artc):\/\/)[^\s"'\\<>]+/gi

/** A log line without what would let its reader sign in, upload or broadcast as the teacher. */
export function maskSecrets(line: string): string {
  return line
    .replace(pushAddress, '$1***')
    .replace(cookieHeader, '$1***')
    .replace(namedSecret, '$1***')
    .replace(bearer, '$1 ***')
    .replace(webToken, '***')
    .replace(uploadToken, '***')
}
