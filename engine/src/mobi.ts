/**
 * MOBI books of both kinds. The app also loads this module by itself, outside the reader page, and
 * counts on its names.
 */
export { extractMobiText, readMobiHead } from './mobi/appReading'
export { KF8 } from './mobi/kf8'
export { MOBI6 } from './mobi/mobi6'
export { getNCX } from './mobi/ncx'
export { MOBI } from './mobi/opener'
export { getEXTH } from './mobi/records/exth'
export { getFont } from './mobi/records/font'
export { readHeaders } from './mobi/records/headers'
export { huffcdic } from './mobi/records/huffcdic'
export { getIndexData } from './mobi/records/indexData'
export { decompressPalmDOC } from './mobi/records/palmDoc'
export { getMobiEncryption, isMOBI, PDB } from './mobi/records/pdb'
export { resolveFakeSpineCFI } from './shared/fakeSpineCfi'
