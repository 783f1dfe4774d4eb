/** A request whose text holds one of these words makes the scripted model misbehave. */
export const MODEL_TROUBLE = {
  fails: 'modelfails',
  hangs: 'modelhangs',
  /** Stops after two thirds of its answer. */
  cuts: 'modelcuts',
  /** Answers in prose instead of the form that was asked for. */
  rambles: 'modelrambles',
  /** Rambles at the first asking only. */
  stumbles: 'modelstumbles',
}
