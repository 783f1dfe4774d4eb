/** The tier model as other areas use it: the reader to colour words, the lab to try estimators. */

export { generatePseudowords } from './tiers/pseudowords'
export { estimateTierSize, tierSizeInterval } from './tiers/scoreEstimator'
export { quantile, type TierSizeEstimate } from './tiers/sizeEstimate'
export { ANSWER_SCORES, findBoundaryTier } from './tiers/tierAnswers'
export * from './tiers/tierIndex'
export * from './tiers/tierSampler'
export { loadExamTags, loadVocabTestExamTags } from './tiers/wordLists'
