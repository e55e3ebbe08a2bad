/*
 * Runs the share handler for real and finds out by connecting whether a server still listens on a
 * port. Two shares started together must leave just the second one reachable, and the end of the
 * page must close that one too.
 */
import { connect } from 'node:net'
import { expect, test } from 'vitest'
import { runHandler, type Sender } from '@/host/handlers'
import { registerCollaborationHandlers } from '.'

const answers = (port: number) =>
  new Promise<boolean>((done) => {
    const socket = connect(port, '127.0.0.1')
    socket.on('connect', () => done(true)).on('error', () => done(false))
    socket.on('connect', () => socket.destroy())
  })

test('a project is shared once, and no longer than the page that shares it', async () => {
  registerCollaborationHandlers()
  const gone = new AbortController()
  const page = { notify() {}, notifyKey() {}, gone: gone.signal } as Sender
  const share = async () => {
    const { links } = (await runHandler(page, 'collaboration:share', [])) as { links: { owner: string } }
    expect(new URL(links.owner).hostname, 'also without a network').toBe('127.0.0.1')
    return Number(new URL(links.owner).port)
  }
  // Neither call waits for the other here, so it is the handler's queue that makes the second stop
  // the first server.
  const [first, second] = await Promise.all([share(), share()])
  expect(await answers(first)).toBe(false)
  expect(await answers(second)).toBe(true)
  gone.abort()
  // The abort only queues the closing, so the port is polled until it stops answering.
  await expect.poll(() => answers(second), { timeout: 60_000 }).toBe(false)
})
