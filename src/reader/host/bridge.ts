/*
 * Carries commands to the reader page and its events back, both by postMessage. Commands called
 * before the page has shown a sign of life wait in a queue that belongs to the connection; the
 * first such message releases them in order, and later ones go out at once. Incoming messages are
 * accepted only from the connected frame's window and then handed to each listener through
 * dispatchPageEvent. Commands return nothing, so the app learns of their outcome only from events.
 * Without a connection they are silently dropped.
 */
import type {
  BookmarkItem,
  CommandMessage,
  GlossEntry,
  HighlightItem,
  IframeMessage,
  MarkTheme,
  ReaderStyle,
  TierMask,
  TierWordEntry,
  WordMarkEntry,
} from '../../../engine/src/protocol'
import { dispatchPageEvent, isSignOfLife, type ReaderBridgeCallbacks } from './pageEvents'

interface Connection {
  frame: HTMLIFrameElement
  listeners: () => ReaderBridgeCallbacks[]
  /** Commands that wait for the page to report itself; null once it has. */
  messageQueue: CommandMessage[] | null
}

/** What controls may ask of the page. The functions work unbound and keep their identity. */
export type ReaderCommands = Omit<ReaderBridge, 'connect' | 'disconnect' | 'getCurrentLocation'>

/** The app's end of the conversation with the reader page, one frame at a time. */
export class ReaderBridge {
  private connection: Connection | null = null

  /** Every event goes to each of the `listeners` in turn. Commands held for a former frame are discarded. */
  connect(frame: HTMLIFrameElement, listeners: () => ReaderBridgeCallbacks[]): void {
    // A fresh queue for each frame, a reused one included: its page must answer before it gets
    // commands.
    this.connection = { frame, listeners, messageQueue: [] }
    // Adding the same function again has no effect, so connecting twice in a row does not deliver
    // events twice.
    window.addEventListener('message', this.handleMessage)
  }

  disconnect(): void {
    // Commands still in the queue are lost here, and later calls do nothing.
    this.connection = null
    window.removeEventListener('message', this.handleMessage)
  }

  /** Passes the queue: a parked page says nothing until it is asked. */
  getCurrentLocation(): void {
    // An answer with a cfi releases the queue, so commands posted just before this call reach the
    // page after it.
    this.send({ type: 'getCurrentLocation' })
  }

  /** Gives the page the keys, with which the browser scrolls and moves its text cursor. */
  focusPage = () => this.connection?.frame.focus({ preventScroll: true })

  /**
   * This command and those below go through post, so they may be called before the page is ready.
   */
  nextPage = () => this.post({ type: 'nextPage' })
  prevPage = () => this.post({ type: 'prevPage' })
  goToCfi = (cfi: string) => this.post({ type: 'goToCfi', data: cfi })
  goToHref = (href: string) => this.post({ type: 'goToHref', data: href })
  closeNote = () => this.post({ type: 'closeNote' })
  changeStyle = (style: ReaderStyle) => this.post({ type: 'changeStyle', data: style })
  showContent = () => this.post({ type: 'showContent' })

  markWords = (words: WordMarkEntry[], theme: MarkTheme) =>
    this.post({ type: 'markWords', data: { words, theme } })
  clearWordMarks = () => this.post({ type: 'clearWordMarks' })
  markTierColors = (words: TierWordEntry[], theme: MarkTheme, mask: TierMask, simple: boolean) =>
    this.post({ type: 'markTierColors', data: { words, theme, mask, simple } })
  /**
   * Changes mask and theme without the word list that markTierColors has to send.
   */
  setTierGate = (mask: TierMask, simple: boolean, theme: MarkTheme) =>
    this.post({ type: 'setTierGate', data: { mask, simple, theme } })
  clearTierColors = () => this.post({ type: 'clearTierColors' })
  setTierTheme = (theme: MarkTheme) => this.post({ type: 'setTierTheme', data: theme })
  setTierIntent = (isExpected: boolean) => this.post({ type: 'tierIntent', data: isExpected })
  /**
   * The page's request for unknown tokens carries a gen too, by which an answer can be told from
   * one to an older request.
   */
  sendTierVariants = (gen: number, words: TierWordEntry[]) =>
    this.post({ type: 'tierVariants', data: { gen, words } })
  sendWordGlosses = (gen: number, words: GlossEntry[]) =>
    this.post({ type: 'wordGlosses', data: { gen, words } })
  setWordwise = (on: boolean, densityMask: TierMask, theme: MarkTheme) =>
    this.post({ type: 'setWordwise', data: { on, densityMask, theme } })

  clearSelection = () => this.post({ type: 'clearSelection' })
  clearNativeSelection = () => this.post({ type: 'clearNativeSelection' })
  setCardVisible = (isVisible: boolean) => this.post({ type: 'setCardVisible', data: isVisible })
  setTapLookup = (isOn: boolean) => this.post({ type: 'setTapLookup', data: isOn })
  showLookupHighlight = (cfi: string, color?: string) =>
    this.post({ type: 'showLookupHighlight', data: { cfi, color } })
  hideLookupHighlight = () => this.post({ type: 'hideLookupHighlight' })
  loadHighlights = (items: HighlightItem[]) => this.post({ type: 'loadHighlights', data: items })
  addHighlight = (cfi: string, color: string) =>
    this.post({ type: 'addHighlight', data: { cfi, color } })
  updateHighlightColor = (cfi: string, color: string) =>
    this.post({ type: 'updateHighlightColor', data: { cfi, color } })
  removeHighlight = (cfi: string) => this.post({ type: 'removeHighlight', data: { cfi } })
  loadBookmarks = (items: BookmarkItem[]) => this.post({ type: 'loadBookmarks', data: items })
  addBookmark = (cfi: string) => this.post({ type: 'addBookmark', data: { cfi } })
  removeBookmark = (cfi: string) => this.post({ type: 'removeBookmark', data: { cfi } })

  requestSectionText = () => this.post({ type: 'getSectionText' })
  /**
   * The reqId ties the request to its answer, which arrives later as an event with a reqId of its
   * own.
   */
  getTtsSentence = (reqId: number) => this.post({ type: 'ttsGetSentence', data: { reqId } })
  getTtsCurrentDetail = (reqId: number) => this.post({ type: 'ttsCurrentDetail', data: { reqId } })
  getTtsSentenceList = (reqId: number) => this.post({ type: 'ttsSentenceList', data: { reqId } })
  prepareTtsNext = (reqId: number) => this.post({ type: 'ttsPrepareNext', data: { reqId } })
  nextTtsSentence = () => this.post({ type: 'ttsNextSentence' })
  prevTtsSentence = () => this.post({ type: 'ttsPrevSentence' })
  nextTtsSection = () => this.post({ type: 'ttsNextSection' })
  prevTtsSection = () => this.post({ type: 'ttsPrevSection' })
  goToTtsSection = (sectionIndex: number) =>
    this.post({ type: 'ttsGoToSection', data: { sectionIndex } })
  ttsFromCfi = (cfi: string) => this.post({ type: 'ttsFromCfi', data: { cfi } })
  highlightTtsByCfi = (cfi: string) => this.post({ type: 'ttsHighlightByCfi', data: { cfi } })
  ttsHere = () => this.post({ type: 'ttsHere' })
  stopTts = () => this.post({ type: 'ttsStop' })

  private post(command: CommandMessage): void {
    // Three states: an array while the page is awaited, null once it listens, undefined without a
    // connection. In the last case send finds no frame and does nothing.
    const queue = this.connection?.messageQueue
    // An empty array is truthy, so the very first command waits as well. The queue holds the
    // caller's objects themselves; they are cloned only when sent, so a list changed in the
    // meantime goes out changed.
    if (queue) queue.push(command)
    else this.send(command)
  }

  /** The frame's origin can be opaque and cannot be named; both ends test the source window instead. */
  private send(command: CommandMessage): void {
    this.connection?.frame.contentWindow?.postMessage(command, '*')
  }

  /**
   * An arrow field, because removeEventListener needs the very function that was added.
   */
  private handleMessage = ({ source, data }: MessageEvent<IframeMessage>): void => {
    // Held locally, so that a callback that disconnects or connects another frame does not disturb
    // the rest of this delivery.
    const { connection } = this
    // A removed frame has a null contentWindow, which a message without a source would otherwise
    // equal.
    if (!source || source !== connection?.frame.contentWindow) return
    if (typeof data?.type !== 'string') return
    if (connection.messageQueue && isSignOfLife(data)) {
      // Sent directly: post would append to the array being walked, and the loop would not end.
      for (const command of connection.messageQueue) this.send(command)
      // Cleared before the listeners run, so that commands they post in response go out at once,
      // behind the held ones.
      connection.messageQueue = null
    }
    for (const callbacks of connection.listeners()) dispatchPageEvent(data, callbacks)
  }
}
