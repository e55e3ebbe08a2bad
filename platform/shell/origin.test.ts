import { mkdtempSync, readdirSync, readlinkSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { COOKIE, HOST_NAME, startOrigin } from './origin'
import type { ShellOptions } from './types'

const openFiles = () =>
  readdirSync('/proc/self/fd').map((name) => {
    try {
      return readlinkSync(`/proc/self/fd/${name}`)
    } catch {
      return ''
    }
  })

test.runIf(process.platform === 'linux')('a page that leaves half-way keeps no file open', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zq-origin-'))
  const path = join(folder, 'large.wasm')
  writeFileSync(path, '')
  truncateSync(path, 1024 ** 3)
  const origin = await startOrigin({ pagesDir: folder } as ShellOptions, 'secret')
  const headers = { host: HOST_NAME, cookie: `${COOKIE}=secret` }
  await new Promise<void>((left) => {
    const asked = request({ port: origin.port, path: '/large.wasm', headers }, (answer) => {
      answer.once('data', () => {
        expect(openFiles()).toContain(path)
        asked.destroy()
        left()
      })
      answer.on('error', () => {})
    })
    asked.end()
  })
  await expect.poll(openFiles, { timeout: 60_000 }).not.toContain(path)
  await origin.close()
  rmSync(folder, { recursive: true })
})
