/** Counts the passes over the chapters' words; to be read in the console of the frame. */
export const tierCounts = {
  ensureCalls: 0,
  gateOff: 0,
  coloredDocs: 0,
  skippedDocs: 0,
  loadHooks: 0,
  variantRequests: 0,
  variantWords: 0,
  patchPaints: 0,
  patchWaits: 0,
  docReadyHits: 0,
  docReadyMarks: 0,
  gateWaits: 0,
  gateTimeouts: 0,
}

export const glossCounts = {
  marked: 0,
  suppressed: 0,
  requests: 0,
  requested: 0,
  glossWords: 0,
  paintPasses: 0,
  paintMs: 0,
  paintMsMax: 0,
}

Object.assign(globalThis, { __tierDebug: tierCounts, __wordwiseDebug: glossCounts })
