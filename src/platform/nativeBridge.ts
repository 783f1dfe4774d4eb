/*
 * Gathers the Capacitor plugins behind one object, so that the rest of the app calls native
 * features through typed members that a test can swap. Calls go from a member to the native plugin
 * on a phone, or to the `web` object given at registration in a browser. Those web versions follow
 * three patterns: do nothing, answer with a neutral value, or reject where pretending success
 * would mislead the caller. The interfaces describe just the methods and options declared here,
 * and TypeScript does not check them against the native code, so both sides must change together.
 */
import { App } from '@capacitor/app'
import { Browser } from '@capacitor/browser'
import { Capacitor, registerPlugin } from '@capacitor/core'
import { Preferences } from '@capacitor/preferences'
import { StatusBar } from '@capacitor/status-bar'
import { prefersDark } from '../utils/mediaPreferences'

/**
 * Arrives through a promise, so a caller that stops early must still wait for the handle before it
 * can remove the listener, as `watchAppState` does.
 */
export interface ListenerHandle {
  remove: () => Promise<void>
}

interface AppPlugin {
  addListener(event: 'backButton', listener: () => void): Promise<ListenerHandle>
  addListener(
    event: 'appStateChange',
    listener: (state: { isActive: boolean }) => void,
  ): Promise<ListenerHandle>
  exitApp(): Promise<void>
  /** `build` is the build number in decimal. */
  getInfo(): Promise<{ id: string; version: string; build: string }>
}

/**
 * Uses plain string literals where the package has an enum, hence the cast in `nativeBridge`.
 */
interface StatusBarPlugin {
  /** DARK: light signs for a dark page. */
  setStyle(options: { style: 'DARK' | 'LIGHT' }): Promise<void>
}

/**
 * Both calls resolve without effect in a browser, so a caller can't tell from the result whether
 * any bars changed.
 */
interface FullscreenPlugin {
  setReaderBars(options: { statusBarHidden: boolean }): Promise<void>
  setImmersive(options: { hidden: boolean }): Promise<void>
}

interface BrightnessPlugin {
  /** From 0 to 100. */
  setBrightness(options: { brightness: number }): Promise<void>
  resetBrightness(): Promise<void>
}

interface PreferencesPlugin {
  /**
   * `value` is null for a key that was never set, which keeps it apart from a stored empty string.
   */
  get(options: { key: string }): Promise<{ value: string | null }>
  set(options: { key: string; value: string }): Promise<void>
  remove(options: { key: string }): Promise<void>
}

interface BrowserPlugin {
  open(options: { url: string }): Promise<void>
}

interface TextToSpeechPlugin {
  /** Rejects while the system's speech service is still starting. */
  getSupportedVoices(): Promise<{ voices: unknown[] }>
  /**
   * Answers for one language, whereas `getSupportedVoices` lists what the speech service offers.
   */
  isLanguageSupported(options: { lang: string }): Promise<{ supported: boolean }>
  /** Resolves when the text has been spoken. */
  speak(options: { text: string; lang: string; rate: number; queueStrategy: 0 | 1 }): Promise<void>
  stop(): Promise<void>
  openInstall(): Promise<void>
}

export interface LocalModelStatus {
  installed: boolean
  sizeBytes: number
}

/**
 * Describes one of the files that together make up a model; `downloadModel` takes the whole list
 * in one call.
 */
export interface LocalModelFile {
  name: string
  url: string
  sha256: string
  sizeBytes: number
}

interface LocalTtsPlugin {
  /** The message of a rejection contains "MODEL_MISSING" when the model's files are absent. */
  init(options: { model: string }): Promise<void>
  /** `oov` lists the words that the model cannot pronounce. */
  checkText(options: { text: string }): Promise<{ oov: string[] }>
  /**
   * The audio comes back as a path with its duration, not as bytes across the bridge.
   */
  synthesize(options: {
    text: string
    sid: number
    speed: number
  }): Promise<{ path: string; durationMs: number }>
  modelStatus(options: { model: string }): Promise<LocalModelStatus>
  downloadModel(options: { model: string; files: LocalModelFile[] }): Promise<void>
  deleteModel(options: { model: string }): Promise<void>
  /**
   * One event serves all models, so a listener has to compare `model` before it uses the byte
   * counts.
   */
  addListener(
    event: 'downloadProgress',
    listener: (progress: { model: string; receivedBytes: number; totalBytes: number }) => void,
  ): Promise<ListenerHandle>
}

/**
 * `theme` is an open string: the web version gives "dark" or "light", but the type promises
 * neither for the native side.
 */
interface SystemTheme {
  theme: string
}

interface ThemeBridgePlugin {
  setWindowBackground(options: { color: string }): Promise<void>
  getSystemTheme(): Promise<SystemTheme>
  addListener(
    event: 'systemThemeChanged',
    listener: (change: SystemTheme) => void,
  ): Promise<ListenerHandle>
}

/**
 * A snapshot that the caller asks for through `queryProgress`; unlike model downloads, the update
 * plugin declares no progress event.
 */
export interface DownloadProgress {
  status: 'idle' | 'downloading' | 'successful' | 'failed'
  bytesDownloaded: number
  totalBytes: number
  /** "CHECKSUM" when the package did not match its digest. */
  reason?: string
}

interface AppUpdatePlugin {
  /**
   * `reused` is optional, so a missing value has to be read as false.
   */
  download(options: { url: string; sha256: string }): Promise<{ reused?: boolean }>
  queryProgress(): Promise<DownloadProgress>
  canInstall(): Promise<{ value: boolean }>
  openInstallSettings(): Promise<void>
  /**
   * Takes the digest again, separately from `download`, so the caller must keep it between the two
   * calls.
   */
  install(options: { sha256: string }): Promise<void>
}

interface LegacyMigrationPlugin {
  isLegacyInstalled(): Promise<{ installed: boolean; packageName: string; label: string }>
  openLegacyApp(): Promise<void>
}

export interface ScannedBookFile {
  path: string
  name: string
  size: number
  relativePath: string
}

export interface BookScanInfo {
  root: string
  dirsVisited: number
  filesVisited: number
  elapsedMs: number
  truncated: boolean
}

interface LocalBookScanPlugin {
  checkAllFilesAccess(): Promise<{ granted: boolean }>
  requestAllFilesAccess(): Promise<{ granted: boolean }>
  /**
   * The files and the scan's figures come in one flat object, so `files` can be split off and the
   * rest kept as a `BookScanInfo`.
   */
  scanBooks(): Promise<BookScanInfo & { files: ScannedBookFile[] }>
}

/**
 * `path` is relative to `directory`, so the same path under DOCUMENTS and CACHE names two
 * different files.
 */
interface DevicePath {
  path: string
  directory: 'DOCUMENTS' | 'CACHE'
}

interface FilesystemPlugin {
  mkdir(options: DevicePath & { recursive: boolean }): Promise<void>
  readdir(options: DevicePath): Promise<{ files: { name: string }[] }>
  /** `data` is base64; each piece is decoded by itself. */
  writeFile(options: DevicePath & { data: string }): Promise<unknown>
  /**
   * Adds to the end of the file, so pieces must be awaited one after another and begin with a
   * `writeFile`, which replaces old content.
   */
  appendFile(options: DevicePath & { data: string }): Promise<void>
  /**
   * A single directory holds for both ends, so this can't move a file out of CACHE.
   */
  rename(options: { from: string; to: string; directory: 'DOCUMENTS' }): Promise<void>
  deleteFile(options: DevicePath): Promise<void>
  /**
   * Both fields may be missing, so a caller needs an answer for an unknown size or time.
   */
  stat(options: DevicePath): Promise<{ size?: number; mtime?: number }>
  getUri(options: DevicePath): Promise<{ uri: string }>
  /** Resolves when the whole file is written. */
  downloadFile(options: DevicePath & { url: string; progress: boolean }): Promise<unknown>
  addListener(
    event: 'progress',
    /** Told of every download that runs; `url` names its own. */
    listener: (progress: { url?: string; bytes?: number; contentLength?: number }) => void,
  ): Promise<ListenerHandle>
}

interface SharePlugin {
  share(options: {
    title: string
    text: string
    url: string
    dialogTitle: string
  }): Promise<unknown>
}

interface NativeBridge {
  /** True inside the phone app; in a browser the plugins below use their web versions. */
  isNative: () => boolean
  /** "android", "ios" or "web". */
  platform: () => string
  /** The URL under which the web view serves a file of the device. */
  convertFileSrc: (path: string) => string
  app: AppPlugin
  statusBar: StatusBarPlugin
  fullscreen: FullscreenPlugin
  brightness: BrightnessPlugin
  preferences: PreferencesPlugin
  browser: BrowserPlugin
  themeBridge: ThemeBridgePlugin
  appUpdate: AppUpdatePlugin
  /** These four have no web side: ask `isNative` first. */
  filesystem: FilesystemPlugin
  share: SharePlugin
  textToSpeech: TextToSpeechPlugin
  localTts: LocalTtsPlugin
  /**
   * Has a web version, unlike the four above: it reports that nothing is installed.
   */
  legacyMigration: LegacyMigrationPlugin
  /**
   * Its web version rejects every call, so a browser caller must catch the error.
   */
  localBookScan: LocalBookScanPlugin
}

/** The one way to the native side. A test replaces members before it renders the app. */
export const nativeBridge: NativeBridge = {
  isNative: () => Capacitor.isNativePlatform(),
  platform: () => Capacitor.getPlatform(),
  convertFileSrc: (path) => Capacitor.convertFileSrc(path),
  app: App,
  statusBar: StatusBar as StatusBarPlugin,
  fullscreen: registerPlugin<FullscreenPlugin>('Fullscreen', {
    web: { setReaderBars: async () => {}, setImmersive: async () => {} },
  }),
  brightness: registerPlugin<BrightnessPlugin>('Brightness', {
    web: { setBrightness: async () => {}, resetBrightness: async () => {} },
  }),
  preferences: Preferences,
  browser: Browser,
  themeBridge: registerPlugin<ThemeBridgePlugin>('ThemeBridge', {
    web: {
      // A browser tab has no native window to colour, so this succeeds without doing anything.
      setWindowBackground: async () => {},
      // The preference is read at each call, so the answer is current even though the listener
      // below never fires.
      getSystemTheme: async () => ({ theme: prefersDark() ? 'dark' : 'light' }),
      // Never calls the listener, but still returns a handle so that the usual cleanup works.
      addListener: async () => ({ remove: async () => {} }),
    },
  }),
  appUpdate: registerPlugin<AppUpdatePlugin>('AppUpdate', {
    web: {
      // Rejects instead of resolving, since a resolved promise would tell the caller that a
      // package is there.
      download: () => Promise.reject(new Error('NOT_NATIVE')),
      // `idle` with zero bytes is the state before any download; a percentage must not divide by
      // this total.
      queryProgress: async () => ({ status: 'idle', bytesDownloaded: 0, totalBytes: 0 }),
      canInstall: async () => ({ value: false }),
      openInstallSettings: async () => {},
      install: () => Promise.reject(new Error('NOT_NATIVE')),
    },
  }),
  filesystem: registerPlugin<FilesystemPlugin>('Filesystem'),
  share: registerPlugin<SharePlugin>('Share'),
  textToSpeech: registerPlugin<TextToSpeechPlugin>('TextToSpeech'),
  localTts: registerPlugin<LocalTtsPlugin>('LocalTts'),
  legacyMigration: registerPlugin<LegacyMigrationPlugin>('LegacyMigration', {
    web: {
      // The empty strings only fill the type; check `installed` before using them.
      isLegacyInstalled: async () => ({ installed: false, packageName: '', label: '' }),
      openLegacyApp: async () => {},
    },
  }),
  localBookScan: registerPlugin<LocalBookScanPlugin>('LocalBookScan', {
    web: {
      checkAllFilesAccess: scanUnavailable,
      requestAllFilesAccess: scanUnavailable,
      scanBooks: scanUnavailable,
    },
  }),
}

/**
 * Serves all three scan methods, because `Promise<never>` fits any result type. As a function
 * declaration it is hoisted, so the object above can refer to it.
 */
function scanUnavailable(): Promise<never> {
  return Promise.reject(new Error('LocalBookScan 仅 Android 原生可用'))
}
