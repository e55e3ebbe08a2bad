/*
 * Checks, over real connections to a started origin, that clients who break off leave nothing
 * behind: no open file, no crash and no delay at closing. Open files are read from /proc, so the
 * first test runs on Linux only.
 */
import { mkdtempSync, readdirSync, readlinkSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { request } from 'node:http'
import { connect } from 'node:net'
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
      // A descriptor may be gone by now, such as the one that listed the folder itself.
      return ''
    }
  })

test.runIf(process.platform === 'linux')('a page that leaves half-way keeps no file open', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zq-origin-'))
  const path = join(folder, 'large.wasm')
  writeFileSync(path, '')
  // This makes 1 GiB without writing it, too much for socket buffers, so the file is still being
  // read when the page leaves.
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

test('broken connections of a foreign page neither end the host nor hold up its end', async () => {
  const origin = await startOrigin({ pagesDir: tmpdir() } as ShellOptions, 'secret')
  const upgrade =
    'Connection: Upgrade\r\nUpgrade: websocket\r\nSec-WebSocket-Version: 13\r\nSec-WebSocket-Key: eA==\r\n'
  // Every third request lacks the blank line that ends its headers and stays unfinished; odd ones
  // ask for "//", which can't be parsed as an address. So 0 is an unfinished /bridge and 1 a
  // complete "//".
  const sockets = Array.from({ length: 300 }, (_, i) => {
    const socket = connect(origin.port, '127.0.0.1').on('error', () => {})
    const end = i % 3 === 0 ? '' : '\r\n'
    socket.write(`GET ${i % 2 ? '//' : '/bridge'} HTTP/1.1\r\nHost: 127.0.0.1\r\n${upgrade}${end}`)
    return socket
  })
  const answerTo = (path: string) =>
    new Promise<number | undefined>((resolve) =>
      request({ port: origin.port, path, headers: { host: HOST_NAME } }, (answer) =>
        resolve(answer.resume().statusCode),
      ).end(),
    )
  // Neither request carries the cookie: the address is parsed before it is checked, and the blank
  // page asks for the host name only.
  expect([await answerTo('//'), await answerTo('/__blank')]).toEqual([400, 200])
  const start = performance.now()
  await origin.close()
  expect(performance.now() - start).toBeLessThan(2000)
  for (const socket of sockets) socket.destroy()
})
