/*
 * Checks two halves of making reference pictures: which views of each entity a storyboard's shots
 * call for, and where the single views lie in one drawn sheet. The first half builds a real
 * storyboard around one shot and compares the views by entity. The second paints dark boxes on a
 * pale ground, has the regions found, and compares them as whole percents of the sheet, which
 * keeps the expected numbers short.
 */
import { expect, test } from 'vitest'
import { type Storyboard, storyboardFromModel } from '@/making/script'
import { detectSheetRegions } from './cut'
import { countPackImages, neededPackViews } from './needed'

const entities = [
  { id: 'anna', kind: 'character', name: 'Anna', descriptor: 'tall woman, red hair' },
  { id: 'ben', kind: 'character', name: 'Ben', descriptor: 'small man, grey beard' },
  { id: 'jar', kind: 'object', name: 'Glas', descriptor: 'green glass' },
  { id: 'yard', kind: 'environment', name: 'Hof', descriptor: 'old yard' },
]

/**
 * All four entities are in every board, so a case also shows that those which the shot doesn't use
 * get no views.
 */
function board(shot: object): Storyboard {
  const shots = [{ action: 'steht da', ...shot }]
  return storyboardFromModel({ entities, scenes: [{ environment_id: 'yard', shots }] }).storyboard!
}

test.each([
  [
    { entity_ids: ['anna'], framing: 'close', facing: 'front' },
    { anna: 'master faceFront', yard: 'master' },
  ],
  [
    { entity_ids: ['anna'], framing: 'medium', facing: 'back' },
    { anna: 'master bodyBack turnaround bodyFront', yard: 'master' },
  ],
  [
    {
      entity_ids: ['anna', 'ben'],
      framing: 'medium',
      facing: 'back',
      stage: [{ id: 'ben', side: 'right', faces: 'camera' }],
    },
    {
      anna: 'master bodyBack turnaround bodyFront',
      ben: 'master faceFront turnaround bodyFront',
      yard: 'master',
    },
  ],
  [
    { entity_ids: ['jar'], framing: 'detail' },
    { jar: 'master turnaround detail', yard: 'master' },
  ],
  [{ entity_ids: [], viewpoint: 'opposite' }, { yard: 'master opposite' }],
])('a shot of %j needs %j', (shot, expected) => {
  const storyboard = board(shot)
  // Sorted here and in `wanted`, so that only the choice of views is compared and not their order.
  const needed = Object.fromEntries(
    [...neededPackViews(storyboard)].map(([id, views]) => [id, [...views].sort()]),
  )
  const wanted = Object.fromEntries(
    Object.entries(expected).map(([id, views]) => [id, (views as string).split(' ').sort()]),
  )
  expect(needed).toEqual(wanted)
  // Without reference images and without a sheet the count is one for each entity, however many
  // views it needs: the first case counts 2, though Anna alone has two views.
  expect(countPackImages(storyboard, { engine: { refImages: false }, isSheet: false })).toBe(
    Object.keys(wanted).length,
  )
})

type Box = readonly [x: number, y: number, width: number, height: number]

/** A sheet in which boxes stand for figures, with the faint noise of a real picture. */
function sheet(figures: readonly Box[]) {
  const [width, height] = [600, 300]
  // Values run from 224 to 228, so the ground is pale but not even.
  const data = new Uint8Array(width * height * 4).map((_, at) => 224 + (at % 5))
  // Four bytes make a pixel, and the end is exclusive: row 15 of the first face fills bytes 36080
  // up to 36520.
  for (const [x, y, w, h] of figures)
    for (let row = y; row < y + h; row++) data.fill(60, (row * width + x) * 4, (row * width + x + w) * 4)
  return { width, height, data }
}

const FACES: Box[] = [
  [20, 15, 110, 110],
  [30, 160, 90, 120],
]
/**
 * Each is 60 wide with 50 free before the next: 180 to 240, then 290 to 350.
 */
const BODIES = [180, 290, 400, 510].map((x): Box => [x, 20, 60, 260])
const PERCENT = (region?: readonly number[]) => region?.map((part) => Math.round(part * 100))

test('two faces and four whole figures are found wherever a model has put them', () => {
  const regions = detectSheetRegions(sheet([...FACES, ...BODIES]), 'character')!
  // Regions are a little larger than their figures: the first face is 110 of 600 wide, which is 18
  // percent, and its region has 21. The second whole figure is the master, not the first.
  expect(
    Object.fromEntries(Object.entries(regions).map(([view, region]) => [view, PERCENT(region)])),
  ).toEqual({
    faceFront: [2, 4, 21, 39],
    face34: [2, 52, 21, 43],
    bodyFront: [28, 0, 13, 100],
    master: [47, 0, 13, 100],
    bodyProfile: [65, 0, 13, 100],
    bodyBack: [84, 0, 13, 100],
  })
  // A face that touches the first figure can't be told from it.
  expect(detectSheetRegions(sheet([...FACES, [20, 100, 200, 20], ...BODIES]), 'character')).toBeNull()
})

test('a pair of shoes stays together in each view', () => {
  // Shoes of a pair are 12 apart, while the narrow pairs have 28 between them (372 to 400). The
  // smaller gap must not split a view and the larger one must.
  const pairs = [30, 300, 400, 500].flatMap((x): Box[] => {
    const wide = x === 30 ? 90 : 30
    return [
      [x, 100, wide, 80],
      [x + wide + 12, 100, wide, 80],
    ]
  })
  const regions = detectSheetRegions(sheet(pairs), 'object')!
  expect([regions.master, regions.front, regions.side, regions.back].map((one) => PERCENT(one)![0])).toEqual([
    4, 49, 65, 82,
  ])
})

test('the widest figure of a thing is the thing itself', () => {
  // Four small figures follow a large one that is 220 wide. The back is expected at the third of
  // them: 460 of 600 is 77 percent, less the margin 75.
  const sides = [300, 380, 460, 540].map((x): Box => [x, 100, 40, 80])
  const regions = detectSheetRegions(sheet([[30, 60, 220, 180], ...sides]), 'object')!
  expect(regions.detail).toEqual(regions.master)
  expect([regions.master, regions.front, regions.back].map((region) => PERCENT(region)![0])).toEqual([
    4, 49, 75,
  ])
})
