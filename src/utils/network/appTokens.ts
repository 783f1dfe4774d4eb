/**
 * Stand-ins for the tokens that name the app to the server. The real ones come from the build
 * environment; they are public in every web build and grant nothing.
 */
export const DUMMY_FEATURE_TOKEN = '0'.repeat(32)
export const DUMMY_SPEECH_TOKEN = '1'.repeat(32)
