/*
 * Has fetchResult load from a server that breaks off its first answer halfway, completes the
 * second and refuses another path for good.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startServer } from '@/platform/standins/server'
import { fetchResult } from './result'

test('a film arrives although the line breaks; what the PC refuses is not asked for again', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'zq-result-'))
  const asked: string[] = []
  const server = await startServer((request, response) => {
    asked.push(request.url!)
    if (request.url === '/gone') return response.writeHead(404).end('{"error":"Weg."}')
    if (asked.length > 1) return response.end('Film')
    // Four bytes are announced and two are sent, so the destroyed socket shows as a broken line
    // and not as a short film.
    response.writeHead(200, { 'content-length': 4 }).write('Fi')
    setTimeout(() => response.destroy(), 20)
  })
  onTestFinished(async () => {
    await server.close()
    await rm(folder, { recursive: true })
  })
  const pc = { base: server.url, key: 'k', role: 'pc' } as const
  const target = join(folder, 'film.mp4')
  await fetchResult(pc, '/film', target, { pauses: [1] })
  expect(await readFile(target, 'utf8')).toBe('Film')
  await expect(fetchResult(pc, '/gone', target, { pauses: [1] })).rejects.toThrow('Weg.')
  // '/gone' stands here once: a 404 is neither PcAway nor a broken line, so isPassing turns it
  // down.
  expect(asked).toEqual(['/film', '/film', '/gone'])
})
