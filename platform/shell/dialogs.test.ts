import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { DIALOG_PATH } from '@/common/dialogs'
import { Dialogs } from './dialogs'
import type { ShellWindow } from './types'

test('a file dialog says in words why a folder can be neither shown nor made', async () => {
  let id = ''
  const dialogs = new Dialogs(
    async ({ path }) => {
      id = path.split('#')[1]!
      return { on: () => () => {}, close: async () => {} } as unknown as ShellWindow
    },
    { places: () => [], reasonOf: (error) => `in Worten: ${(error as NodeJS.ErrnoException).code}` },
  )
  const server = createServer((request, response) =>
    dialogs.route(request, response, new URL(request.url!, 'http://a')),
  )
  try {
    const chosen = dialogs.openFile(null, {})
    await once(server.listen(0, '127.0.0.1'), 'listening')
    await vi.waitFor(() => expect(id).not.toBe(''))
    const { port } = server.address() as AddressInfo
    const ask = async (operation: string, argument: unknown) => {
      const address = `http://127.0.0.1:${port}${DIALOG_PATH}/${id}/${operation}`
      return (await fetch(address, { method: 'POST', body: JSON.stringify(argument) })).json()
    }
    const there = tmpdir()
    expect(await ask('list', { path: join(there, 'zq-gone/folder') })).toEqual({ error: 'in Worten: ENOENT' })
    expect(await ask('createFolder', { parent: dirname(there), name: basename(there) })).toEqual({
      error: 'in Worten: EEXIST',
    })
    await ask('answer', null)
    expect(await chosen).toEqual([])
  } finally {
    server.close()
  }
})
