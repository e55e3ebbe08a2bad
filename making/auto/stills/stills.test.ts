/*
 * Runs the step that draws first pictures against a faked painter, and in some tests the steps for
 * sheets or clips as well. `drawAll` plays the whole run and hands back the final state, the
 * orders that went to the painter and the notes for the user. The expectations lean on the order
 * of drawing: pictures are numbered as they are made, so a changed order breaks tests that seem to
 * be about something else.
 */
import { expect, test } from 'vitest'
import type { AutoVideoManifest } from '../records'
import { drawAll } from '../sheets/testing'
import { clips } from '../steps/clips'
import { sheets } from '../steps/sheets'
import { stills } from '../steps/stills'

const steps = [stills]

test('each scene gets its first picture; the others go on from the clips before them', async () => {
  const { state, orders } = await drawAll({ steps })
  expect(state.waitingStills).toEqual(['sc1_s2'])
  expect(Object.keys(state.references.stills)).toEqual(['sc1_s1', 'sc2_s1'])
  expect(state.endReasons).toEqual({ sc1_s2: 'later' })
  // And the last one of each clip that can be held to it.
  expect(state.references.stills.sc1_s1!.closing).toMatchObject({ path: expect.any(String), distance: 0.5 })
  // Two beginnings make four orders, since closing pictures are drawn as well. The second order is
  // the end of the first shot: it leads with the opening picture of that very shot.
  expect(orders).toHaveLength(4)
  expect(orders[1]!.references![0]!.label).toMatch(/^the opening picture of this very shot/)
})

test('a cut begins where the clip before it has ended', async () => {
  const begins: string[] = []
  const { state, orders } = await drawAll({
    steps: [stills, clips],
    deps: {
      hasKey: () => true,
      clients: {
        comfy: {
          async generate(_, { imageBase64 }) {
            // The fake pictures are encoded text, so decoding the start image tells which drawing
            // or film frame a clip was given.
            begins.push(atob(imageBase64!))
            return { url: `/clip${begins.length}.mp4` }
          },
        },
      },
      persist: async (path) => ({ mediaId: path, url: path, path, duration: 4 }),
      async frameOf(path, position) {
        const base64 = btoa(`${position} frame of ${path}`)
        return { base64, mimeType: 'image/png', dataUrl: '' }
      },
    },
  })
  const late = orders.at(-1)!
  // The last order could be drawn only once the first clip was there, because its leading
  // reference is the final frame of that clip.
  expect(late.references!.map(({ base64 }) => atob(base64))[0]).toBe('last frame of /clip1.mp4')
  // Pictures 2 and 4 start no clip; the fifth is the one that had to wait.
  expect(begins).toEqual(['picture 1', 'picture 3', 'picture 5'])
  expect(state.references.stills.sc1_s2).toMatchObject({ fromPreviousClip: true, fromRoom: true })
})

// With no `looks` in the film, `styleBible` alone decides: an empty object still counts as the
// look of the reference, while null means that the film is to look otherwise.
test.each([
  ['a film with the look of its reference', {}, true],
  ['one that was ordered with a look of its own', null, false],
])('%s is drawn after the light of the room there: %s', async (_, styleBible, isSo) => {
  const room = [{ path: '/room.png', role: 'wide', t: 1 }]
  const yard = { master: { path: '/room.png' } }
  const { orders } = await drawAll({
    steps,
    state: {
      references: { packs: { yard }, stills: {}, film: { looks: [], room } },
      referenceStyle: { styleBible } as AutoVideoManifest['referenceStyle'],
    },
  })
  // The sheet of the yard is the same file as the room, so only the label tells whether the room
  // was shown for its light.
  const labels = orders.flatMap(({ references = [] }) => references.map(({ label }) => label))
  expect(labels.some((label) => label?.startsWith('THE LOOK OF THE FILM'))).toBe(isSo)
})

test('a picture in which somebody keeps appearing is drawn without the one of its place', async () => {
  const yard = { master: { path: '/yard.png' } }
  const state = { references: { packs: { yard }, stills: {} } }
  const { orders, notes } = await drawAll({
    steps,
    state,
    seen: ['{"shows":false,"people":2}', '{"shows":false,"people":2}', '{"shows":true,"people":2}'],
  })
  // The one reference is the sheet of the yard. The second attempt still has it; after two
  // pictures with two people instead of one, the third goes without.
  expect(orders.slice(0, 3).map(({ references }) => references!.length)).toEqual([1, 1, 0])
  expect(notes).toEqual([
    'Startbild für sc1_s1 zeigt 2 Personen statt 1 — noch ein Versuch.',
    'Startbild für sc1_s1 zeigt 2 Personen statt 1 — letzter Versuch ohne das Bild des Ortes.',
  ])
})

test('a clip whose picture stays black begins with another one, and no film is made without any', async () => {
  const light = (number: number) => (number === 3 || number === 4 || number === 5 || number === 6 ? 2 : 100)
  const { state } = await drawAll({ steps, light })
  expect(state.references.stills.sc2_s1).toMatchObject({ standIn: 'still:sc1_s1' })
  expect(state.failures).toMatchObject([{ shotId: 'sc2_s1', stage: 'still', standIn: 'still:sc1_s1' }])

  // When all pictures are dark there is nothing to stand in either, and the run ends with an
  // error.
  const { error } = await drawAll({ steps, light: () => 0 })
  expect(error).toMatchObject({ fault: { faultCode: 'no-keyframes' } })
})

test('a night with one lamp in it is no picture that came back black', async () => {
  // The mean is almost black, but one cell of 40 beside two of 1 shows that something is lit, so
  // the picture is kept without a warning.
  const measureStill = async () => ({ mean: 2, thumb: [1, 1, 40] })
  const { state, notes } = await drawAll({ steps, deps: { measureStill } })
  expect(notes).toEqual([])
  expect(state.blankStills).toBe(0)
})

test('a run that could draw nobody begins with their sheets when it is taken up again', async () => {
  // `progress` counts the sheets as done, yet `lacksSheets` has them drawn again: the three packs
  // are the proof.
  const { state } = await drawAll({
    steps: [sheets, stills],
    progress: ['sheets'],
    state: { lacksSheets: true },
  })
  expect(Object.keys(state.references.packs)).toHaveLength(3)
  expect(state.keyframesDrawn).toBe(2)
})
