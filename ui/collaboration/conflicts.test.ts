import { expect, test, vi } from 'vitest'
import type { CollabConflict } from './service'
import { agree, clips, join, move, Socket, wait } from './testing'

test.each([
  ['keep-local', 60],
  ['accept-remote', 40],
] as const)('of two edits of one thing at once, %s leaves one', async (choice, opacity) => {
  const ada = await join('ada')
  const ben = await join('ben')
  ada.editor.dispatch(move('a', 40))
  ben.editor.dispatch(move('a', 60))
  const asked = () =>
    [ada, ben].find(({ editor }) => vi.mocked(editor.setShowEditConflict).mock.calls.length > 0)
  await vi.waitFor(() => expect(asked()).toBeDefined(), { timeout: 60_000 })
  const loser = asked()!
  const conflict = loser.editor.getState().conflictInfo as CollabConflict
  expect(conflict.remoteOperation.type).toBe('UPDATE_CLIP_PROPS')
  loser.session.resolve(choice)
  await agree(ada, ben)
  const wanted = loser === ben ? opacity : 100 - opacity
  expect(clips(ada)[0]!.props?.opacity).toBe(wanted)
})

/** Ada has changed a clip, and Ben hears nothing of it until his connection goes on. */
async function withoutNews() {
  const ada = await join('ada')
  const ben = await join('ben')
  Socket.all[1]!.pause()
  ada.editor.dispatch(move('a', 40))
  await vi.waitFor(() => expect(ada.session.service.getVersion()).toBe(1), { timeout: 60_000 })
  return { ada, ben }
}

test('an edit made just before another one arrives does not overwrite it unasked', async () => {
  const { ada, ben } = await withoutNews()
  ben.editor.dispatch(move('a', 60))
  Socket.all[1]!.resume()
  await vi.waitFor(() => expect(ben.editor.setShowEditConflict).toHaveBeenCalled(), { timeout: 60_000 })
  expect(clips(ada)[0]!.props?.opacity).toBe(40)
})

test.each([
  ['keep-local', 70],
  ['accept-remote', 40],
] as const)('one answer counts for all edits that came too late (%s)', async (choice, opacity) => {
  const { ada, ben } = await withoutNews()
  ben.editor.dispatch(move('a', 60))
  await wait(60)
  ben.editor.dispatch(move('a', 70))
  await wait(60)
  Socket.all[1]!.resume()
  await vi.waitFor(() => expect(ben.editor.setShowEditConflict).toHaveBeenCalledTimes(2), { timeout: 60_000 })
  ben.session.resolve(choice)
  await agree(ada, ben)
  expect(clips(ada)[0]!.props?.opacity).toBe(opacity)
})

test('who goes on working before answering has the same film as the others afterwards', async () => {
  const { ada, ben } = await withoutNews()
  ben.editor.apply([move('a', 60), move('b', 60)])
  await wait(60)
  ben.editor.dispatch(move('b', 70))
  await wait(60)
  Socket.all[1]!.resume()
  await vi.waitFor(() => expect(clips(ada)[1]!.props?.opacity).toBe(70), { timeout: 60_000 })
  await vi.waitFor(() => expect(ben.editor.setShowEditConflict).toHaveBeenCalled(), { timeout: 60_000 })
  ben.session.resolve('keep-local')
  await vi.waitFor(() => expect(clips(ada)[0]!.props?.opacity).toBe(60), { timeout: 60_000 })
  await agree(ada, ben)
})
