/** The tier model as other areas use it: the reader to colour words, the lab to try estimators. */

export { generatePseudowords } from './tiers/pseudowords'
export { estimateTierSize, tierSizeInterval } from './tiers/scoreEstimator'
export {
  estimateFromBoundary,
  quantile,
  smoothedRate,
  type TierSizeEstimate,
} from './tiers/sizeEstimate'
export {
  AnswerLevel,
  countHits,
  firstTierBelow,
  groupAnswersByTier,
  type TierAnswer,
} from './tiers/tierAnswers'
export * from './tiers/tierIndex'
export * from './tiers/tierSampler'
export { loadExamTags, loadVocabTestExamTags } from './tiers/wordLists'
