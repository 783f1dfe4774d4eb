/** Readers of offline dictionary files in the dictd and StarDict formats. */
export { DictdDict } from './dict/dictd'
export type { Inflate } from './dict/dictZip'
export { StarDict } from './dict/starDict'
