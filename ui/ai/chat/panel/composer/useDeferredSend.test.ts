import { createElement } from 'react'
import { expect, test, vi } from 'vitest'
import { defer as createDefer } from '@/common/async'
import { createPage } from '@/ui/shell/testing'
import type { LinkAnswer } from '../../hook'
import { linksOf } from './linkQueue'
import { useDeferredSend } from './useDeferredSend'

const sent: string[] = []
let defer: ReturnType<typeof useDeferredSend>['defer'] | undefined

function Panel({ name, count }: { name: string; count: number }) {
  const panel = useDeferredSend({
    chatId: 'chat',
    isActive: name === 'editor',
    busy: false,
    videos: Array.from({ length: count }, (_, id) => ({ id, slot: 'target' })),
    send: (text) => void sent.push(`${name}: ${text}`),
  })
  defer = panel.defer
  return null
}

test('a message that waits for its video is sent once, by the panel in view, and not when its link fails', async () => {
  const page = await createPage()
  const show = (count: number) =>
    page.render(['home', 'editor'].map((name) => createElement(Panel, { key: name, name, count })))
  show(0)
  await vi.waitFor(() => expect(defer).toBeDefined())
  const say = async (text: string, count: number, answer: LinkAnswer) => {
    const loaded = createDefer<LinkAnswer>()
    linksOf('chat', () => loaded.promise).add('target', ['https://video'])
    defer!(text)
    show(count)
    loaded.resolve(answer)
    await new Promise((done) => setTimeout(done, 50))
  }
  await say('Der Link geht nicht, ein anderes Video kam dazu', 1, { ok: false, error: 'Gesperrt' })
  expect(sent).toEqual([])
  await say('Schneide das', 2, { ok: true })
  expect(sent).toEqual(['editor: Schneide das'])
})
