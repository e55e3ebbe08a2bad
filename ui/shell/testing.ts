import { setImmediate } from 'node:timers/promises'
import { onTestFinished, vi } from 'vitest'

/** As much of a page as components without a look of their own need. */
export async function createPage() {
  const listens = { addEventListener() {}, removeEventListener() {} }
  const document = { ...listens, nodeType: 9, defaultView: {} }
  const window = { ...listens, document, HTMLIFrameElement: class {} }
  document.defaultView = window
  vi.stubGlobal('window', window)
  vi.stubGlobal('document', document)
  const { createRoot } = await import('react-dom/client')
  const place = { ...listens, nodeType: 1, nodeName: 'DIV', tagName: 'DIV', ownerDocument: document }
  const root = createRoot(place as unknown as HTMLElement)
  onTestFinished(async () => {
    root.unmount()
    // What is still to be drawn asks for the window.
    await setImmediate()
    vi.unstubAllGlobals()
  })
  return root
}
