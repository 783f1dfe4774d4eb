/** For each of the 64 steps, as one hexadecimal digit: the message word that it reads, and its rotation. */
const LEFT = {
  words: '0123456789abcdef74d1a6f3c0952eb83ae49f812706db5c19ba08c4d37fe562',
  shifts: 'befc5879bdef6798768db97f7cf9b7dcbd67e9dfe8d65c75bcefef989e56865c',
  constants: [0, 0x5a827999, 0x6ed9eba1, 0x8f1bbcdc],
  mixerOf: (round: number) => round,
}
const RIGHT = {
  words: '5e7092b4d6f81a3c6b370d5aef8c4912f5137e69b8c2a04d86413bf05c2d97ae',
  shifts: '899bdff5778beec69df7c89b77c76fdb97fb866ecd5edd75f58bee6e69c9c5f8',
  constants: [0x50a28be6, 0x5c4dd124, 0x6d703ef3, 0],
  // This line takes the mixers in reverse order, so its first round uses the last one.
  mixerOf: (round: number) => 3 - round,
}

const MIXERS: ((x: number, y: number, z: number) => number)[] = [
  (x, y, z) => x ^ y ^ z,
  (x, y, z) => (x & y) | (~x & z),
  (x, y, z) => (x | ~y) ^ z,
  (x, y, z) => (x & z) | (y & ~z),
]

type State = [number, number, number, number]

/** The digest from which an MDict file's key is derived; neither browsers nor our hash library have it. */
export function ripemd128(message: Uint8Array): Uint8Array {
  // Room is needed for the 0x80 byte and 8 bytes of length: 55 bytes still fit into one block of
  // 64, while 56 need two.
  const padded = new Uint8Array(Math.ceil((message.length + 9) / 64) * 64)
  const view = new DataView(padded.buffer)
  padded.set(message)
  padded[message.length] = 0x80
  view.setBigUint64(padded.length - 8, BigInt(message.length * 8), true)

  let state: State = [0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476]
  for (let offset = 0; offset < padded.length; offset += 64) {
    const block = new DataView(padded.buffer, offset, 64)
    const left = runLine(LEFT, state, block)
    const right = runLine(RIGHT, state, block)
    const former = state
    // Each new word adds three words from different places: the first is the former second, the
    // left third and the right fourth. `| 0` brings the sum back to 32 bits.
    state = former.map(
      (_, i) => (former[(i + 1) % 4]! + left[(i + 2) % 4]! + right[(i + 3) % 4]!) | 0,
    ) as State
  }

  const digest = new DataView(new ArrayBuffer(16))
  for (const [i, word] of state.entries()) digest.setInt32(i * 4, word, true)
  return new Uint8Array(digest.buffer)
}

/**
 * The four words change places at every step, and after 64 steps, a multiple of four, each is back
 * in its own. The caller's state is not changed, so both lines can start from it.
 */
function runLine(line: typeof LEFT, [a, b, c, d]: State, block: DataView): State {
  for (let step = 0; step < 64; step++) {
    const round = step >> 4
    const word = block.getInt32(Number.parseInt(line.words[step]!, 16) * 4, true)
    const shift = Number.parseInt(line.shifts[step]!, 16)
    // The sum stays far below 2^53, so it is exact before `| 0` cuts it to 32 bits.
    const sum = (a + MIXERS[line.mixerOf(round)]!(b, c, d) + word + line.constants[round]!) | 0
    ;[a, b, c, d] = [d, (sum << shift) | (sum >>> (32 - shift)), b, c]
  }
  return [a, b, c, d]
}
