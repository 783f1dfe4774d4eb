/** The SHA-256 digest in lower-case hexadecimal digits. */
export async function sha256Hex(bytes: ArrayBuffer): Promise<string> {
  // The platform's own is missing on pages that are served without TLS.
  const digest = crypto.subtle
    ? new Uint8Array(await crypto.subtle.digest('SHA-256', bytes))
    : (await import('@noble/hashes/sha2.js')).sha256(new Uint8Array(bytes))
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('')
}
