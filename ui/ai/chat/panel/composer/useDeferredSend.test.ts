import { createElement } from 'react'
import { expect, test, vi } from 'vitest'
import { defer as createDefer } from '@/common/async'
import type { LinkAnswer } from '../../hook'
import { linksOf } from './linkQueue'
import { useDeferredSend } from './useDeferredSend'

/** As much of a page as components without a look of their own need. */
async function createPage() {
  const listens = { addEventListener() {}, removeEventListener() {} }
  const document = { ...listens, nodeType: 9, defaultView: {} }
  const window = { ...listens, document, HTMLIFrameElement: class {} }
  document.defaultView = window
  vi.stubGlobal('window', window)
  vi.stubGlobal('document', document)
  const { createRoot } = await import('react-dom/client')
  const place = { ...listens, nodeType: 1, nodeName: 'DIV', tagName: 'DIV', ownerDocument: document }
  return createRoot(place as unknown as HTMLElement)
}

const sent: string[] = []
let defer: ReturnType<typeof useDeferredSend>['defer'] | undefined

function Panel({ name, isThere }: { name: string; isThere: boolean }) {
  const panel = useDeferredSend({
    chatId: 'chat',
    isActive: name === 'editor',
    busy: false,
    videos: isThere ? [{ id: 1, slot: 'target' }] : [],
    send: (text) => void sent.push(`${name}: ${text}`),
  })
  defer = panel.defer
  return null
}

test('a message that waits for its video is sent once, by the panel in view, though the home page shows the same chat', async () => {
  const page = await createPage()
  const show = (isThere: boolean) =>
    page.render(['home', 'editor'].map((name) => createElement(Panel, { key: name, name, isThere })))
  const loaded = createDefer<LinkAnswer>()
  linksOf('chat', () => loaded.promise).add('target', ['https://video'])
  show(false)
  await vi.waitFor(() => expect(defer).toBeDefined())
  defer!('Schneide das')
  show(true)
  loaded.resolve({ ok: true })
  await vi.waitFor(() => expect(sent).not.toEqual([]))
  await new Promise((done) => setTimeout(done, 20))
  expect(sent).toEqual(['editor: Schneide das'])
})
