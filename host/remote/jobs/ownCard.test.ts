/*
 * Runs lendCard between three local servers: one plays the PC and hands out two wishes, one is the
 * own generation server, and one is a router that must stay untouched.
 */
import { text } from 'node:stream/consumers'
import { expect, onTestFinished, test } from 'vitest'
import { startServer } from '@/platform/standins/server'
import { lendCard } from './ownCard'

test('a PC reaches the own generation server, and nothing else of this network', async () => {
  const asked: string[] = []
  const router = await startServer((request, response) => {
    asked.push(request.url!)
    response.end('Geheim')
  })
  const own = await startServer((_, response) => response.end('Bild'))
  const answers: Record<string, string> = {}
  // Put behind the own address, the second path would turn all before its @ into user info, and
  // the request would reach the router.
  const wishes = ['/view', `@127.0.0.1:${router.port}/`].map((path, id) => ({
    id: `${id}`,
    method: 'GET',
    path,
  }))
  const pc = await startServer(async (request, response) => {
    if (request.method === 'POST')
      answers[request.url!] = `${request.headers['x-zq-status']} ${await text(request)}`
    response.end(JSON.stringify({ wishes, hasEnded: true }))
  })
  for (const server of [router, own, pc]) onTestFinished(() => server.close())
  const engines = { duz: false, image: true, video: false, comfyUrl: own.url }
  const place = { base: pc.url, key: 'k', role: 'runner' } as const
  await lendCard(place, '/jobs/a', { get: () => engines, change: async () => engines })
  // lendCard doesn't wait for its answers, so they are polled. The refused wish arrives as 502
  // with an empty body.
  await expect.poll(() => Object.values(answers).sort()).toEqual(['200 Bild', '502 '])
  expect(asked).toEqual([])
})
