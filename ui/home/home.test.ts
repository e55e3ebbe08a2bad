import { expect, it, vi } from 'vitest'
import { asFolderName } from '@/common/names'
import type { HomeProjectEntry } from '@/ui/projects'
import type { ProjectHandlers } from './cards'
import { cardActions } from './cards/actions'
import { homeKey } from './keyboard'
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
  const dated = [
    entry('alt', { lastSaved: '2026-03-01T10:00:00Z' }),
    entry('neu', { lastSaved: '2026-03-02T10:00:00Z' }),
    entry('wolke', { cloudOnly: true, modifiedAt: Date.parse('2026-03-01T20:00:00Z') }),
  ]
  expect(shownEntries(dated, { search: '' }).map(({ id }) => id)).toEqual(['neu', 'wolke', 'alt'])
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

it.each([
  [' Folge: 1/2 ', 'Folge- 1-2'],
  ['a/b:c', 'a-b-c'],
  ['  Staffel   2 ', 'Staffel 2'],
  ['.Urlaub', 'Urlaub'],
  ['   ', ''],
])('the folder "%s" is called "%s", which every disk takes and every list shows', (text, name) => {
  expect(asFolderName(text)).toBe(name)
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
