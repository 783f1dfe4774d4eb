/** What other areas ask of a book's stored analysis. Brings the lemmatiser with it. */

export { type BaseBookAnalysis, baseBookAnalysis, type TierShare } from './book/baseBookAnalysis'
export * from './book/fullBookAnalysis'
