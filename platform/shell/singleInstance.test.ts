import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, expect, test, vi } from 'vitest'
import { claimSingleInstance } from './singleInstance'

const folder = mkdtempSync(join(tmpdir(), 'zq-one-'))
afterEach(() => {
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
})
afterAll(() => rmSync(folder, { recursive: true }))

test.skipIf(process.platform === 'win32')(
  'an instance that is too busy to answer keeps its place; what a crash left behind does not',
  async () => {
    vi.stubEnv('TMPDIR', folder)
    vi.stubGlobal('process', Object.create(process, { platform: { value: 'darwin' } }))
    const seen = vi.fn()
    expect(await claimSingleInstance(folder, seen)).toBeNull()
    expect(await claimSingleInstance(folder, seen)).toEqual({ pid: process.pid })
    expect(seen).toHaveBeenCalledOnce()

    const socket = join(folder, readdirSync(folder).find((name) => name.endsWith('.sock'))!)
    rmSync(socket)
    const busy = createServer(() => {}).listen(socket)
    await new Promise((ready) => busy.once('listening', ready))
    expect(await claimSingleInstance(folder, seen)).toEqual({ pid: 0 })
    expect(readdirSync(folder)).toContain(socket.split('/').at(-1))

    await new Promise((closed) => {
      busy.close(closed)
    })
    writeFileSync(socket, '')
    expect(await claimSingleInstance(folder, seen)).toBeNull()
  },
  60_000,
)
