/**
 * Short Chinese meanings above difficult English words. They are drawn as generated content of the
 * spans that already colour the words, so no text moves and no position or page count changes.
 */
export {
  collectGlossCandidates,
  collectUnknownWords,
  findGlossCandidates,
  type GlossCandidate,
  type GlossFindings,
} from './wordwise/candidates'
export { GLOSS_COLLIDE_TOL_PX, SAME_LINE_EPS_PX, suppressGlosses } from './wordwise/collisions'
export {
  type GlossScanContext,
  isExcludedBlock,
  type TierEntry,
  tiersOfMask,
  WORDWISE_EXCLUDED_TAGS,
  WORDWISE_FOOTNOTE_TYPES,
} from './wordwise/eligibility'
export { GLOSS_EM_RATIO, GLOSS_GAP_RATIO, measureGloss } from './wordwise/measure'
export {
  applyWordwiseGate,
  ensureWordwiseCss,
  GLOSS_DY_VAR,
  GLOSS_FS_VAR,
  WORDWISE_CSS,
  writeGlossAttrs,
} from './wordwise/paint'
export {
  chunkGlossRequests,
  GLOSS_REQUEST_CAP,
  mergeGlossPatches,
} from './wordwise/requests'
