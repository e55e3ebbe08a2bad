import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { askWhereToSave } from './downloads'

const disk = vi.hoisted(() => ({ isFull: false }))

/** The folder of downloads and the user's own lie on two disks. */
vi.mock('node:fs/promises', async (original) => {
  const fs = await original<typeof import('node:fs/promises')>()
  return {
    ...fs,
    rename: (from: string, to: string) =>
      from.includes('zq-download-')
        ? Promise.reject(Object.assign(new Error('other disk'), { code: 'EXDEV' }))
        : fs.rename(from, to),
    async copyFile(from: string, to: string) {
      if (!disk.isFull) return fs.copyFile(from, to)
      await fs.writeFile(to, 'half')
      throw new Error('full')
    },
  }
})

let folder: string
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'zq-saved-'))
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => rm(folder, { recursive: true }))

test.each([
  [false, 'new', []],
  [true, 'old', ['„list.txt“ wurde nicht gespeichert. full']],
])(
  'a download replaces a file as a whole, and says when it could not (disk full: %s)',
  async (isFull, stays, told) => {
    disk.isFull = isFull
    const path = join(folder, 'list.txt')
    await writeFile(path, 'old')
    const listeners = new Map<string, (event: object) => unknown>()
    let downloads = ''
    const heard: string[] = []
    const remove = await askWhereToSave(
      {
        on: (event: string, listener: never) => void listeners.set(event, listener),
        send: async (_: string, { downloadPath }: { downloadPath: string }) => (downloads = downloadPath),
      } as never,
      {
        saveFile: async () => path,
        message: async (_, { message, detail }) => heard.push(`${message} ${detail}`),
      },
      { downloadsFolder: folder, reasonOf: (error) => (error as Error).message },
      () => null,
    )
    await writeFile(join(downloads, 'guid'), 'new')
    listeners.get('Browser.downloadWillBegin')!({
      guid: 'guid',
      suggestedFilename: basename(path),
      frameId: '',
    })
    await listeners.get('Browser.downloadProgress')!({ guid: 'guid', state: 'completed' })
    expect(await readFile(path, 'utf8')).toBe(stays)
    expect(await readdir(folder)).toEqual(['list.txt'])
    expect(heard).toEqual(told)
    await remove()
  },
)
