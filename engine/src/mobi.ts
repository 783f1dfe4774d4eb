/**
 * MOBI books of both kinds. The app also loads this module by itself, outside the reader page, and
 * counts on its names.
 */
export { extractMobiText, readMobiHead } from './mobi/appReading'
export { getEXTH } from './mobi/exth'
export { getFont } from './mobi/font'
export { readHeaders } from './mobi/headers'
export { huffcdic } from './mobi/huffcdic'
export { getIndexData } from './mobi/indexData'
export { KF8 } from './mobi/kf8'
export { MOBI6 } from './mobi/mobi6'
export { getNCX } from './mobi/ncx'
export { MOBI } from './mobi/opener'
export { decompressPalmDOC } from './mobi/palmDoc'
export { getMobiEncryption, isMOBI, PDB } from './mobi/pdb'
export { resolveFakeSpineCFI } from './shared/fakeSpineCfi'
