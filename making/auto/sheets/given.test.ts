import { expect, test, vi } from 'vitest'
import type { Picture } from '@/common/media'
import type { EntityKind } from '@/making/script'
import { filesInMemory } from '../manifest/testing'
import { sheets } from '../steps/sheets'
import { drawAll, storyboard } from './testing'

vi.mock('./cut', async (original) => ({
  ...(await original<object>()),
  cutSheet: async (sheet: Picture) => ({
    master: { ...sheet, base64: btoa(`cut of ${atob(sheet.base64)}`) },
  }),
}))

const deps = { awaitReview: async () => null }
const seenBy = ({ orders }: Awaited<ReturnType<typeof drawAll>>) =>
  orders.map(({ references = [] }) => references.map(({ base64 }) => atob(base64)).sort())

test.each<[string, EntityKind, boolean, string[]]>([
  ['a person', 'character', false, ['cut of picture 1', 'photo']],
  ['a thing', 'object', false, ['cut of picture 1', 'photo']],
  ['a place', 'environment', false, ['photo', 'picture 1']],
  ['what only had the name', 'character', true, []],
])('a correction of %s follows the photo that the user gave, too', async (_, kind, isOther, expected) => {
  const { fs } = filesInMemory({ '/f/anna__1a2b3c4d.png': 'photo' })
  const known = [{ id: 'anna', name: 'Anna', images: ['anna__1a2b3c4d.png'] }]
  const details = { characters: known, places: known, objects: known, episodes: [] }
  const projectFolder = { id: 'f', name: 'f', path: '/f', kind: 'series' }
  const anna = { ...storyboard!.entities[0]!, kind }
  const first = await drawAll({
    steps: [sheets],
    state: {
      storyboard: { ...storyboard!, entities: [anna] },
      details: details as never,
      brief: { ...storyboard!.brief, projectFolder } as never,
    },
    deps: { ...deps, fs },
  })
  expect(seenBy(first)).toEqual([['photo']])
  const marked = { ...first.state, redrawSheets: ['anna'], otherSheets: isOther ? ['anna'] : [] }
  expect(seenBy(await drawAll({ steps: [sheets], state: marked, deps: { ...deps, fs } }))).toEqual([expected])
})

test.each([
  ['as its photo', undefined, 2],
  ['with another lid', 'a red lid', 1],
])('a thing that shall look %s is compared with it only then', async (_, change, count) => {
  const { fs } = filesInMemory({ '/f/jar.png': 'photo' })
  const jar = { ...storyboard!.entities[0]!, kind: 'object' as const, change }
  const { orders } = await drawAll({
    steps: [sheets],
    state: {
      storyboard: { ...storyboard!, entities: [jar] },
      references: { packs: {}, stills: {}, photos: { anna: { path: '/f/jar.png' } } },
    },
    seen: ['{"people":0,"product_visible":true,"product_matches":false}'],
    deps: { ...deps, fs },
  })
  expect(orders).toHaveLength(count)
})
