import { errorMessage } from '../../../utils/errorMessage'

type LocalTtsErrorCode = 'UNSUPPORTED' | 'MODEL_MISSING' | 'INIT_FAILED' | 'SYNTH_FAILED' | 'OOV'

export class LocalTtsError extends Error {
  override name = 'LocalTtsError'
  constructor(
    readonly code: LocalTtsErrorCode,
    message: string,
    /** With the code "OOV": all words that the model cannot pronounce. */
    readonly oov?: string[],
  ) {
    super(message)
  }
}

/** A rejection handler that gives the plugin's message one of our codes. */
export function failAs(code: LocalTtsErrorCode): (error: unknown) => never {
  return (error) => {
    throw new LocalTtsError(code, errorMessage(error))
  }
}
