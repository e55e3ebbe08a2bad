/*
 * Runs hostLink against a small real server that stands in for the PC host, found through a file
 * with its port and token. The steps build on each other: first no file, then a running host, then
 * the same host with ZQ_PC_HOST set.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterEach, expect, it, vi } from 'vitest'
import { startServer } from '@/platform/standins/server'
import { hostLink } from '.'

afterEach(() => vi.unstubAllEnvs())

it('asks the PC host while one runs, and gives its answers and failures', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zq-link-'))
  const file = join(folder, 'pc-host.json')
  vi.stubEnv('ZQ_PC_HOST_FILE', file)
  expect(await hostLink.alive()).toBe(false)
  await expect(hostLink.invoke('a', [])).rejects.toThrow('PC host is not running')

  const host = await startServer(async (request, response) => {
    if (request.headers.authorization !== 'Bearer t') return response.writeHead(401).end()
    if (request.url === '/health') return response.end()
    const { args } = JSON.parse(await text(request))
    // The arguments choose the ending: [1] comes back as the result, [] brings the failure.
    const last = args.length > 0 ? { result: args } : { error: 'belegt', code: 'EBUSY' }
    // The event is a number, so invokeAt takes that line for a last one until the second line
    // replaces it.
    response.end(`{"event":1}\n${JSON.stringify(last)}\n`)
  })
  writeFileSync(file, JSON.stringify({ port: host.port, token: 't' }))
  expect(await hostLink.alive()).toBe(true)
  expect(await hostLink.invoke('comfy:start', [1])).toEqual([1])
  await expect(hostLink.invoke('comfy:start', [])).rejects.toMatchObject({ message: 'belegt', code: 'EBUSY' })
  // The server still runs and the file still names it, so this variable alone turns the answer to
  // false.
  vi.stubEnv('ZQ_PC_HOST', '1')
  expect(await hostLink.alive()).toBe(false)
  await host.close()
  rmSync(folder, { recursive: true })
})
