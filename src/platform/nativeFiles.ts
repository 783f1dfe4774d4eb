import { nativeBridge } from './nativeBridge'

/** Reads a file of the device into the page. */
export async function readNativeFile(path: string, name: string, type: string): Promise<File> {
  // The phone app replaces the page's fetch with one that can't read files; a new frame has the real one.
  const frame = Object.assign(document.createElement('iframe'), { hidden: true })
  document.body.append(frame)
  try {
    if (!frame.contentWindow) throw new Error('无法获取 WebView 原生 fetch')
    const response = await frame.contentWindow.fetch(nativeBridge.convertFileSrc(path))
    if (!response.ok) throw new Error(`读取文件失败 (HTTP ${response.status})`)
    return new File([await response.blob()], name, { type })
  } finally {
    frame.remove()
  }
}
