import { expect, it, vi } from 'vitest'
import type { HomeProjectEntry } from '@/ui/projects'
import { shortcutLabel } from '@/ui/settings'
import type { ProjectHandlers } from './cards'
import { cardActions } from './cards/actions'
import { cleanFolderName } from './folders/kinds'
import { homeKey } from './keyboard'
import { engineWarnings } from './settings/LocalEnginesSection'
import { newPasswordFault } from './settings/password'
import { recordedShortcut } from './settings/shortcutText'
import { formatCount, formatEuro, formatStorageSize, formatUsageMonth } from './settings/usageText'
import { shownEntries, shownSelection } from './view'

const entry = (id: string, fields: Partial<HomeProjectEntry> = {}) =>
  ({ id, name: id, projectType: 'video', ...fields }) as HomeProjectEntry

it('shows videos by folder and graphics all together', () => {
  const all = [
    entry('Reel'),
    entry('Folge', { folderId: 'f' }),
    entry('Logo', { projectType: 'graphic', folderId: 'f' }),
  ]
  const ids = (by: Parameters<typeof shownEntries>[1]) => shownEntries(all, by).map(({ id }) => id)
  expect(ids({ search: '' })).toEqual(['Reel'])
  expect(ids({ search: '', folderId: 'f' })).toEqual(['Folge'])
  expect(ids({ search: '', kind: 'graphic' })).toEqual(['Logo'])
  expect(ids({ search: 'REE' })).toEqual(['Reel'])
  // Delete works on what is seen.
  expect(shownSelection(['Reel', 'Folge'], shownEntries(all, { search: '' }))).toEqual(['Reel'])
})

it.each([
  ['Delete', {}, ['a', 'b'], 'remove'],
  ['Enter', {}, ['a'], 'open'],
  ['Enter', {}, ['a', 'b'], null],
  ['Delete', {}, [], null],
  ['a', { ctrlKey: true }, [], 'selectAll'],
  ['N', { metaKey: true }, [], 'create'],
  ['n', {}, [], null],
])('%s with %o and %o selected does %s', (key, held, selection, done) => {
  const keys = {
    clear: vi.fn(),
    create: vi.fn(),
    open: vi.fn(),
    remove: vi.fn(),
    selectAll: vi.fn(),
    selection,
  }
  homeKey({ key, ctrlKey: false, metaKey: false, ...held }, keys)?.()
  const called = (['clear', 'create', 'open', 'remove', 'selectAll'] as const).filter(
    (name) => keys[name].mock.calls.length > 0,
  )
  expect(called).toEqual(done ? [done] : [])
})

it('makes folder names that every disk takes', () => {
  expect(cleanFolderName(' Folge: 1/2 ')).toBe('Folge- 1-2')
})

it.each([
  ['Neu12345', 'Neu1234', 'Passwörter stimmen nicht überein'],
  ['Neu1', 'Neu1', 'Passwort muss mindestens 8 Zeichen lang sein'],
  ['neues123', 'neues123', 'Passwort braucht Groß-/Kleinbuchstaben und eine Zahl'],
  ['Neues123', 'Neues123', null],
])('judges the new password %s', (next, repeated, fault) => {
  expect(newPasswordFault(next, repeated)).toBe(fault)
})

it('records keys as they are pressed, and none for a modifier alone', () => {
  const held = { ctrlKey: false, metaKey: false, shiftKey: false, altKey: false }
  expect(recordedShortcut({ ...held, key: 'Shift', shiftKey: true })).toBeNull()
  expect(shortcutLabel(recordedShortcut({ ...held, key: 'k', metaKey: true, altKey: true }))).toBe(
    'Strg+Alt+K',
  )
  expect(shortcutLabel(null)).toBe('')
})

it('tells why models of this device will not run', () => {
  const check = {
    ollama: { running: true, models: ['schnitt:7b'], wanted: 'schnitt' },
    comfy: { running: false, url: 'http://127.0.0.1:8188' },
  }
  const engines = { duz: true, image: true, video: false, comfyUrl: '' }
  expect(engineWarnings(engines, check)).toEqual(['ComfyUI antwortet nicht unter http://127.0.0.1:8188.'])
  const missing = { ...check, ollama: { ...check.ollama, models: ['schnitter'] } }
  expect(engineWarnings({ ...engines, image: false }, missing)[0]).toContain('ollama pull schnitt')
})

it('writes amounts as people here read them', () => {
  expect([0.004, 0, 12.5].map(formatEuro)).toEqual(['< 0,01 €', '0,00 €', '12,50 €'])
  expect([5 * 1024 ** 3, 300.5 * 1024 ** 2, 12_288].map(formatStorageSize)).toEqual([
    '5,00 GB',
    '300,5 MB',
    '12 KB',
  ])
  expect(formatCount(50_000)).toBe('50.000')
  expect([formatUsageMonth('2026-03'), formatUsageMonth('2026-13')]).toEqual(['März 2026', '2026-13'])
})

it.each([
  [{ path: '/p' }, ['rename', 'duplicate', 'thumbnail', 'move', 'delete']],
  [{ path: null, cloudOnly: true }, ['delete']],
])('a card offers what has an effect on %o', (fields, offered) => {
  const handlers = { onMoveToFolder: () => {} } as unknown as ProjectHandlers
  const actions = cardActions(entry('a', fields), handlers, {
    startRenaming: () => {},
    pickPicture: () => {},
  })
  expect(actions.map(({ id }) => id)).toEqual(offered)
})
