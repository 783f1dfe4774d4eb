interface EventStreamReader {
  push: (text: string) => void
  /** Ends the stream: a last event needs no blank line after it. */
  flush: () => void
}

/** Reads `text/event-stream` in pieces that may be cut anywhere. */
export function parseEventStream(onEvent: (name: string, data: string) => void): EventStreamReader {
  let buffer = ''

  const dispatch = (block: string) => {
    let name = 'message'
    const data: string[] = []
    for (const line of block.split('\n')) {
      // A comment line has an empty field name.
      const [, field, value = ''] = /^([^:]*)(?:: ?(.*))?$/s.exec(line)!
      if (field === 'event') name = value
      else if (field === 'data') data.push(value)
    }
    if (data.length > 0) onEvent(name, data.join('\n'))
  }

  return {
    push(text) {
      // Joined first, since a CR LF pair may be split between two pieces.
      const blocks = (buffer + text).replaceAll('\r\n', '\n').split('\n\n')
      buffer = blocks.pop()!
      blocks.forEach(dispatch)
    },
    flush() {
      const rest = buffer
      buffer = ''
      if (rest.trim()) dispatch(rest)
    },
  }
}
