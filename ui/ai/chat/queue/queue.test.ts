import { expect, test } from 'vitest'
import { CHAT_QUEUE_KEY, createChatQueue } from './queue'

function memory(stored?: string) {
  const values = new Map(stored === undefined ? [] : [[CHAT_QUEUE_KEY, stored]])
  return {
    values,
    getItem: (key: string) => values.get(key) ?? null,
    setItem: (key: string, value: string) => void values.set(key, value),
    removeItem: (key: string) => void values.delete(key),
  }
}

test('messages of a chat are taken one at a time, by the view that wrote them while it is there', () => {
  const queue = createChatQueue(() => memory())
  const [mine, other] = [{}, {}]
  const leave = queue.registerChatQueueView('a', mine)
  queue.enqueueChatMessage({ chatId: 'a', text: 'eins', owner: mine })
  queue.enqueueChatMessage({ chatId: 'a', text: 'zwei' })
  expect(queue.takeQueuedChatMessage('a', other)).toBeNull()
  expect(queue.takeQueuedChatMessage('a', mine)?.text).toBe('eins')
  expect(queue.takeQueuedChatMessage('a', mine)).toBeNull()
  queue.releaseChatQueueTake('a')
  expect(queue.takeQueuedChatMessage('a', other)?.text).toBe('zwei')
  queue.releaseChatQueueTake('a')
  expect(queue.queuedChatsWithoutOwner()).toEqual([])
  leave()
  // Its video was looked at for longer than the view was there.
  queue.enqueueChatMessage({ chatId: 'a', text: 'drei', owner: mine })
  expect(queue.queuedChatsWithoutOwner()).toEqual(['a'])
  expect(queue.takeQueuedChatMessage('a', other)?.text).toBe('drei')
})

test('what waits is there after a restart, for whoever comes first', () => {
  const storage = memory()
  const queue = createChatQueue(() => storage)
  const owner = {}
  const { id } = queue.enqueueChatMessage({
    chatId: 'draft',
    text: 'eins',
    opts: { mode: 'standard' },
    owner,
  })
  queue.moveQueuedChatMessages('draft', 'a')
  const again = createChatQueue(() => storage)
  expect(again.queuedChatMessages('a')).toMatchObject([
    // Nothing begins by itself then.
    { id, text: 'eins', opts: { mode: 'standard', isOnHold: true }, owner: null },
  ])
  queue.cancelQueuedChatMessage(id)
  expect(storage.values.size).toBe(0)
})

test('what is held lets others pass, and goes whole once its film is there', () => {
  const queue = createChatQueue(() => memory())
  for (const text of ['Musik leiser', 'Titel größer', 'Was kostet das?'])
    queue.enqueueChatMessage({ chatId: 'a', text, opts: { forResult: !text.endsWith('?') } })
  let isMade = false
  const next = () => {
    queue.releaseChatQueueTake('a')
    return queue.takeQueuedChatMessage('a', {}, ({ opts }) => opts.forResult === true && !isMade)?.text
  }
  expect([next(), next()]).toEqual(['Was kostet das?', undefined])
  isMade = true
  expect(next()).toBe('Musik leiser')
  // The first edit is done, and “weiter” means an older film again.
  isMade = false
  expect(next()).toBe('Titel größer')
})

test.each(['{', '3', '[null, {"chatId": "a"}]'])('a broken queue %s begins empty', (stored) => {
  const queue = createChatQueue(() => memory(stored))
  expect(queue.queuedChatMessages('a')).toEqual([])
  expect(queue.queuedChatMessages('a')).toBe(queue.queuedChatMessages('a'))
})
