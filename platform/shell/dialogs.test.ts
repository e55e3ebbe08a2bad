/*
 * Tests the dialogs without a browser. openDialogs gives Dialogs a fake window opener, which only
 * notes the dialog's id, and serves its route over a local HTTP server; ask then plays the part of
 * the page in the dialog window. A test starts a dialog without awaiting it, asks and answers
 * through the route, and awaits the result last. The tests for double presses use fake windows
 * instead and count the calls.
 */
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { DIALOG_PATH } from '@/common/dialogs'
import { Dialogs } from './dialogs'
import { chooseForField } from './fileChooser'
import { freePath } from './fileDialogs'
import type { LastFolders, ShellOptions, ShellWindow } from './types'
import type { OwnWindow } from './window'

/** Dialogs in windows of their own, and how such a window asks. */
async function openDialogs(home: string, kept: Pick<ShellOptions, 'lastFolders' | 'onFolders'> = {}) {
  let id = ''
  const dialogs = new Dialogs(
    async ({ path }) => {
      // The id stands behind the # of the path, as #show builds it.
      id = path.split('#')[1]!
      // Its listeners are never called, so these dialogs end by an answer alone.
      return { on: () => () => {}, close: async () => {} } as unknown as ShellWindow
    },
    {
      places: async () => [{ name: 'Filme', path: home, icon: 'folder' }],
      reasonOf: (error) => `in Worten: ${(error as NodeJS.ErrnoException).code}`,
      ...kept,
    },
  )
  const server = createServer((request, response) =>
    dialogs.route(request, response, new URL(request.url!, 'http://a')),
  )
  onTestFinished(() => void server.close())
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const { port } = server.address() as AddressInfo
  const ask = async (operation: string, argument: unknown = null) => {
    // The window opens only after places and start folder are known, so the id comes some time
    // after the call.
    await vi.waitFor(() => expect(id).not.toBe(''))
    const address = `http://127.0.0.1:${port}${DIALOG_PATH}/${id}/${operation}`
    return (await fetch(address, { method: 'POST', body: JSON.stringify(argument) })).json()
  }
  return { dialogs, ask }
}

test('a file dialog says in words why a folder can be neither shown nor made', async () => {
  const there = tmpdir()
  const { dialogs, ask } = await openDialogs(there)
  const chosen = dialogs.openFile(null, {})
  expect(await ask('list', { path: join(there, 'zq-gone/folder') })).toEqual({ error: 'in Worten: ENOENT' })
  // Parent and name together give the temporary folder itself, which exists, so making it must
  // fail with EEXIST.
  expect(await ask('createFolder', { parent: dirname(there), name: basename(there) })).toEqual({
    error: 'in Worten: EEXIST',
  })
  // Without an argument the answer is null, which stands for a cancelled dialog: openFile turns it
  // into an empty list, saveFile into null.
  await ask('answer')
  expect(await chosen).toEqual([])
})

test('a proposed name never stands for a file that is there, in whatever folder the dialog opens; a new folder keeps its whole name', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zq-dialogs-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  for (const name of ['clip.mp4', 'clip (1).mp4', 'notes']) writeFileSync(join(folder, name), '')
  expect(await freePath(join(folder, 'notes'))).toBe(join(folder, 'notes (1)'))
  expect(await freePath(join(folder, 'frei.mp4'))).toBe(join(folder, 'frei.mp4'))

  const { dialogs, ask } = await openDialogs(folder)
  const chosen = dialogs.saveFile(null, { defaultPath: 'clip.mp4' })
  // The bare name has no absolute folder, so the dialog opens in the first place, which is this
  // folder. There clip.mp4 and clip (1).mp4 are taken, which leaves clip (2).mp4.
  expect(await ask('content')).toMatchObject({ start: folder, name: 'clip (2).mp4' })
  const season = { path: join(folder, 'Saison 2026-27') }
  // The slash becomes a hyphen; left in, it would mean a folder 27 inside "Saison 2026".
  expect(await ask('createFolder', { parent: folder, name: 'Saison 2026/27' })).toEqual(season)
  await ask('answer')
  expect(await chosen).toBeNull()
})

test('the next start saves films where the last one did, whatever was opened or copied since', async () => {
  const [home, films] = ['zq-home-', 'zq-films-'].map((name) => mkdtempSync(join(tmpdir(), name)))
  onTestFinished(() => {
    for (const folder of [home!, films!]) rmSync(folder, { recursive: true })
  })
  let lastFolders: LastFolders = {}
  // Stands for the settings that outlive a start: what one Dialogs reports here is handed to the
  // next.
  const onFolders = (folders: LastFolders) => {
    lastFolders = folders
  }
  const first = await openDialogs(home!, { onFolders })
  const saved = first.dialogs.saveFile(null, { defaultPath: 'Film.mp4' })
  // The proposal was a bare name, so this answer makes the films folder the last one for saving.
  await first.ask('answer', join(films!, 'Film.mp4'))
  await saved
  const second = await openDialogs(home!, { lastFolders, onFolders })
  // This proposal is an absolute path, so its folder must not replace the films folder.
  const copied = second.dialogs.saveFile(null, { defaultPath: join(home!, 'Projekt Kopie') })
  await second.ask('answer', join(home!, 'Projekt Kopie'))
  await copied
  const next = await openDialogs(home!, { lastFolders })
  const asked = next.dialogs.saveFile(null, { defaultPath: 'Film.mp4' })
  expect(await next.ask('content')).toMatchObject({ start: films })
  await next.ask('answer')
  await asked
})

test('a button that is pressed twice asks once where its file goes, in each window', async () => {
  const evaluate = vi.fn(async () => {})
  const window = { evaluate, on: () => () => {} } as unknown as ShellWindow
  const { dialogs } = await openDialogs(tmpdir())
  // Left unanswered on purpose, so that it is still open when the same request comes again.
  void dialogs.saveFile(window, { title: 'Film' })
  expect(await dialogs.saveFile(window, { title: 'Film' })).toBeNull()
  // The copy has the same functions but is another object, and windows are compared by identity;
  // so its dialog does open, which makes the second call of evaluate.
  void dialogs.saveFile({ ...window }, { title: 'Film' })
  await vi.waitFor(() => expect(evaluate).toHaveBeenCalledTimes(2))
})

test('a file field that is pressed twice asks once', async () => {
  // One answer serves both commands: object is read from DOM.resolveNode, result from
  // Runtime.callFunctionOn.
  const answers = { object: { objectId: 'field' }, result: { value: { accept: 'video/*', folder: false } } }
  const window = { session: { send: async () => answers, trySend: async () => {} } } as unknown as OwnWindow
  const openFile = vi.fn(async () => ['/a.mp4'])
  const dialogs = { openFile } as unknown as Dialogs
  const press = () =>
    chooseForField(window, { backendNodeId: 1, mode: 'selectSingle', frameId: 'page' }, dialogs)
  // The second press meets the mark that the first one set before its first await.
  await Promise.all([press(), press()])
  expect(openFile).toHaveBeenCalledTimes(1)
  // The mark is gone once the first choice has ended, so the field can be pressed again.
  await press()
  expect(openFile).toHaveBeenCalledTimes(2)
})
