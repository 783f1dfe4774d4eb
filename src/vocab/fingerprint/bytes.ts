/*
 * Supplies the byte work below the fingerprint codec: variable-length numbers, base64url, a
 * checksum and a text hash. Malformed numbers and texts raise a `FingerprintError` whose code
 * names the kind of damage. `readVarint` returns the offset after the number, which callers pass
 * on to read the next one.
 */
import { FingerprintError } from './fingerprintError'

const MAX_UINT32 = 0xffff_ffff
const MAX_VARINT_BYTES = 5
const BASE64_URL = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_'

/** Appends seven bits a byte, lowest first; the top bit says that more follow. */
export function writeVarint(bytes: number[], value: number): void {
  if (!Number.isInteger(value) || value < 0 || value > MAX_UINT32) {
    throw new FingerprintError('bad-varint', `varint 值非法：${value}`)
  }
  let rest = value
  // The shift is unsigned because `>>` would turn values from 2 ** 31 up negative. 300 becomes ac
  // 02.
  for (; rest >= 0x80; rest >>>= 7) bytes.push((rest & 0x7f) | 0x80)
  bytes.push(rest)
}

export function readVarint(bytes: Uint8Array, offset: number): { value: number; next: number } {
  let value = 0
  for (let i = 0; i < MAX_VARINT_BYTES; i++) {
    const byte = bytes[offset + i]
    if (byte === undefined) throw new FingerprintError('bad-varint', 'varint 越界')
    // Multiplying avoids `<<`, whose signed 32-bit result would spoil the fifth byte.
    value += (byte & 0x7f) * 2 ** (7 * i)
    // Five bytes carry 35 bits, so they can exceed the limit.
    if (value > MAX_UINT32) throw new FingerprintError('bad-varint', 'varint 超过 32 位上限')
    if (byte < 0x80) return { value, next: offset + i + 1 }
  }
  throw new FingerprintError('bad-varint', 'varint 过长（超过 5 字节）')
}

/** Without padding. */
export function base64UrlEncode(bytes: Iterable<number>): string {
  const base64 = btoa(String.fromCharCode(...bytes))
  return base64.replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '')
}

/** Stricter than `atob`, which lets padding, white space and stray last bits pass. */
export function base64UrlDecode(text: string): Uint8Array {
  const bytes: number[] = []
  let pending = 0
  let pendingBits = 0
  for (let i = 0; i < text.length; i++) {
    const digit = BASE64_URL.indexOf(text[i]!)
    if (digit < 0) throw new FingerprintError('bad-base64', `非法 base64url 字符（位置 ${i}）`)
    // At most 6 bits wait here, so `pending` stays within 12. For "TQ" it is 1232: the top 8 bits
    // give 77, and 4 zero bits remain.
    pending = (pending << 6) | digit
    pendingBits += 6
    if (pendingBits < 8) continue
    pendingBits -= 8
    bytes.push(pending >> pendingBits)
    pending &= (1 << pendingBits) - 1
  }
  if (pending !== 0) throw new FingerprintError('bad-base64', 'base64url 尾部存在非零填充位')
  return Uint8Array.from(bytes)
}

/** CRC-16/CCITT-FALSE. */
export function crc16Ccitt(bytes: Iterable<number>): number {
  let crc = 0xffff
  for (const byte of bytes) {
    crc ^= byte << 8
    for (let bit = 0; bit < 8; bit++) crc = ((crc << 1) ^ (crc & 0x8000 ? 0x1021 : 0)) & 0xffff
  }
  return crc
}

/** 32-bit FNV-1a over the low byte of each code unit. */
export function fnv1a(text: string): number {
  let hash = 0x811c_9dc5
  for (let i = 0; i < text.length; i++) {
    // `Math.imul` keeps the low 32 bits exact, where a plain product could outgrow a double's
    // precision.
    hash = Math.imul(hash ^ (text.charCodeAt(i) & 0xff), 0x0100_0193)
  }
  // Turns the signed result of `imul` into an unsigned number.
  return hash >>> 0
}
