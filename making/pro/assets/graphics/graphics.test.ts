/*
 * Runs the drawing of graphics from request to actions against a scripted model, applies the
 * actions to a small film and compares the tracks. A pattern decides for which kind of request the
 * model draws, so a test can let the layers succeed, only the clips, or neither. `wish` builds the
 * request, and `titlesOf` puts the resulting film into words. `actionsFor` takes the film as it is
 * now, the film before and the placed lines, in that order.
 */
import { expect, test, vi } from 'vitest'
import { clip, project, run, track } from '@/common/editing/testing'
import { scriptedTransport } from '@/common/models/testing'
import { lowerPlan, type PlanGraphic } from '@/common/plan'
import { marked } from '../../plan/project'
import type { OutsideSlot } from '../../plan/ready'
import { graphicAssets } from '.'
import { drawingOf, mergeGraphicSlots } from './line'

const price: PlanGraphic = {
  name: 'Preis',
  track: 'Inserts',
  atS: 2,
  seconds: 3,
  description: 'Preisschild mit 4,90 €',
  style: '',
  raw: 'Grafik [Preis]: Inserts at 2 for 3 s — Preisschild mit 4,90 €',
}
const film = project([
  track('u', [], { type: 'text' }),
  track('t1', [clip('a', 0, 9)], { name: 'Main Track' }),
])
/**
 * Tracks without clips are left out, so a track that is merely empty makes no difference between
 * two films.
 */
const titlesOf = (state: typeof film) =>
  state.tracks
    .filter(({ clips }) => clips.length > 0)
    .map(({ name, clips }) => `${name}: ${clips.map(({ type, title }) => `${type} ${title}`).join(', ')}`)

/**
 * It covers the whole 1920x1080 canvas and so counts as a ground, which brings a solid plate under
 * the drawing.
 */
const GROUND = { shapeType: 'rectangle', x: 0, y: 0, w: 1920, h: 1080, fill: '#ffffff' }

/** A model that draws one circle when it is asked for some kind of project, and else says that it can't. */
function drawing(kind: RegExp, ground: object[] = []) {
  return scriptedTransport((request) => {
    const told = JSON.stringify(request.messages)
    // Once a tool has answered, the model only says that it is done; otherwise it would add the
    // same shapes again on the next turn.
    const isDrawn = request.messages.some(({ role }) => role === 'tool')
    if (!kind.test(told) || isDrawn) return 'Fertig.'
    const shapes = [...ground, { shapeType: 'circle', x: 100, y: 100, w: 300, h: 300, fill: '#20a040' }]
    const calls = { add_shapes: { shapes }, add_clip: { clip: { text: 'Neu', duration: 3 } } }
    // Only tools that the request offers are called, so one script serves both ways of drawing.
    const isOffered = (name: string) => JSON.stringify(request.tools).includes(`"${name}"`)
    const toolCalls = Object.entries(calls).flatMap(([name, input]) =>
      isOffered(name)
        ? [{ id: name, type: 'function', function: { name, arguments: JSON.stringify(input) } }]
        : [],
    )
    return { ok: true, fullText: '', toolCalls }
  }).transport
}
const wish = (more: object = {}) => ({
  projectPath: '/p',
  existing: [],
  graphics: [price],
  slots: [],
  state: film,
  ...more,
})

// The last number is what the report tells as layers. It counts what the model drew and not the
// solid plate that is laid beneath: a ground and a circle make 2 layers, and with the text clip 3.
test.each([
  ['as layers that can be edited', /graphic project/, [], ['graphic Preis'], 1],
  ['as clips where layers fail', /empty 1920x1080 px canvas/, [], ['text Neu', 'shape'], 2],
  ['with its ground as layers', /graphic project/, [GROUND], ['graphic Preis', 'Inserts: solid Preis'], 2],
  [
    'with its ground as clips',
    /empty 1920x1080 px canvas/,
    [GROUND],
    ['text Neu', 'shape', 'shape', 'Inserts: solid Preis'],
    3,
  ],
])(
  'a graphic is drawn %s, and lies over the film or in its place',
  async (_, kind, ground, expected, layers) => {
    // The fall back from layers to clips logs a warning, which is expected here.
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    const { drawGraphics } = graphicAssets({ transport: drawing(kind, ground) })
    const { actionsFor, missed, report } = await drawGraphics(wish())
    expect(missed).toEqual([])
    expect(report).toEqual([`Grafik „Preis“: gezeichnet (${layers} Ebene(n))`])
    // The placed line has the same `raw` but begins at 5 and not at 2, so the drawing has to
    // follow the placed time.
    const after = run(film, ...actionsFor(film, film, [{ ...price, atS: 5 }]))
    expect(titlesOf(after)).toEqual([
      ...expected.map((one) => expect.stringContaining(one)),
      expect.stringContaining('Main Track'),
    ])
    // The main track is last and keeps its own clip. Whatever lies above it must share the one
    // time, 5 s for 3 s, plates included.
    const times = after.tracks.slice(0, -1).flatMap(({ clips }) => clips)
    expect(new Set(times.map(({ start, duration }) => `${start}+${duration}`))).toEqual(new Set(['5+3']))
  },
)

test('a graphic that a later plan draws anew takes the place of the old one, and of no caption and nothing of the user’s', async () => {
  const earlier = { planName: 'Preis', runId: 'r1' }
  // It bears a plan name but no run id, which marks it as a drawing that was moved by hand.
  const moved = clip('moved', 9, 3, { type: 'graphic', planName: 'Preis', props: { scale: 30, posX: 600 } })
  // The clip `own` has the same title but neither a run id nor a plan name, so it belongs to the
  // user and has to stay.
  const inserts = [clip('old', 2, 3, earlier), clip('own', 6, 2, { title: 'Preis' }), moved]
  // A caption shares the name and the run of the graphic, yet it is not an insert and must
  // survive.
  const said = clip('said', 4, 1, { ...earlier, type: 'text', runPart: 'caption' })
  const captions = track('c', [said], { type: 'text' })
  const state = { ...film, tracks: [captions, track('i', inserts, { name: 'Inserts' }), ...film.tracks] }
  const { drawGraphics } = graphicAssets({ transport: drawing(/graphic project/) })
  const { actionsFor } = await drawGraphics(wish({ state }))
  const left = run(state, ...actionsFor(state, state, [])).tracks.flatMap(({ clips }) => clips)
  // Ids of new clips are generated, so the graphic is compared as a fixed word. Both `old` and
  // `moved` are gone.
  expect(left.map(({ type, id }) => (type === 'graphic' ? 'new' : id)).toSorted()).toEqual([
    'a',
    'new',
    'own',
    'said',
  ])
  // It was moved into a corner, and stays there.
  expect(left.find(({ type }) => type === 'graphic')?.props).toMatchObject({ scale: 30, posX: 600 })
})

test('a graphic that was drawn as clips makes room for the next one, and goes as a whole', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { drawGraphics } = graphicAssets({ transport: drawing(/empty 1920x1080 px canvas/, [GROUND]) })
  async function drawnOn(state: typeof film) {
    const { actionsFor } = await drawGraphics(wish({ state }))
    return run(state, ...marked(actionsFor(state, state, [price]), 'r', state))
  }
  const first = await drawnOn(film)
  // Drawing the same graphic on a film that has it already must give the same tracks again, not a
  // second set on top.
  expect(titlesOf(await drawnOn(first))).toEqual(titlesOf(first))
  // Switching the graphic off takes away its plate along with its clips, and what is left reads
  // like the film at the start.
  expect(titlesOf(run(first, ...lowerPlan(first, 'Grafik [Preis]: aus').actions))).toEqual(titlesOf(film))
})

test('a ready script has the pictures of the film, and what it lacks is told', async () => {
  const media = [{ id: 'l', name: 'Logo.png', type: 'image' as const, url: 'local-media://logo.png' }]
  // The ground and the logo can be drawn and make the 2 layers. No medium is called Katze.png, so
  // that line ends up in the report.
  const script = 'bg #101020\nimage Logo Logo.png 0 0 100 100\nimage Katze Katze.png 0 0 100 100'
  const call = {
    id: 'c',
    type: 'function',
    function: { name: 'draw', arguments: JSON.stringify({ script }) },
  }
  // The model calls `draw` on the first turn only and then ends the loop with plain text.
  const { transport } = scriptedTransport((_, turn) =>
    turn === 0 ? { ok: true, fullText: '', toolCalls: [call] } : 'Fertig.',
  )
  const slots = [{ name: 'Preis', kind: 'graphic', graphic_script: script }]
  const { report } = await graphicAssets({ transport }).drawGraphics(
    wish({ slots, state: { ...film, media } }),
  )
  expect(report).toEqual([expect.stringMatching(/gezeichnet \(2 Ebene.*nicht ganz: .*Katze\.png not found/)])
})

test('what can’t be drawn is looked for, and missed with both reasons', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const found = { id: 'i', name: 'Preis', type: 'image' as const }
  // The first slot is answered with an image of the graphic's name, and the others are missed for
  // a reason of their own.
  const resolveOutsideClips = vi.fn(async ({ clips }: { clips: readonly OutsideSlot[] }) => ({
    actions: [{ type: 'ADD_MEDIA' as const, payload: found }],
    found: [],
    missed: clips.slice(1).map((slot) => ({ ...slot, error: 'kein Netz' })),
    log: [],
  }))
  // The pattern can't match, because the messages are told as a JSON array and so begin with a
  // bracket. Layers and clips both fail.
  const { drawGraphics } = graphicAssets({ transport: drawing(/^never$/), resolveOutsideClips })
  const chart = { name: 'Kurve', kind: 'graphic', graphic: 'Eine Kurve', at_s: 6, seconds: 2, query: 'chart' }
  const { actionsFor, missed, report } = await drawGraphics(wish({ slots: [chart] }))
  // A slot's own query is kept, while a line without one is searched by its description.
  expect(resolveOutsideClips.mock.calls[0]![0].clips).toEqual([
    { grafik: true, name: 'Preis', query: 'Preisschild mit 4,90 €', seconds: 3, at_s: 2 },
    { name: 'Kurve', query: 'chart', seconds: 2, at_s: 6 },
  ])
  expect(report).toEqual([expect.stringMatching(/^Grafik „Preis“: nicht gezeichnet .* gesuchtes Bild$/)])
  // The curve came from a slot alone and so has an empty `raw`. Its error joins the reason of the
  // drawing and that of the search.
  expect(missed).toEqual([{ name: 'Kurve', raw: '', error: expect.stringMatching(/; kein Netz$/) }])
  // No line is placed, so the picture falls back on the time in the plan.
  expect(titlesOf(run(film, ...actionsFor(film, film, [])))[0]).toBe('Inserts: image Preis')
})

test('a line and a slot of one name are one graphic', () => {
  const slot = {
    name: 'Preis',
    graphic: 'Ein Schild',
    graphic_look: 'rot',
    graphic_canvas: [400.4, 300],
    graphic_background: 'red',
    graphic_box: [0, 0, 0.5, 1],
  }
  // The slot fills the empty description and style of the line, and the line keeps its `raw`. The
  // second slot has neither a time nor a graphic and adds no line.
  const lines = mergeGraphicSlots([{ ...price, description: '' }], [slot, { name: 'Ohne Zeit' }])
  expect(lines).toMatchObject([{ description: 'Ein Schild', style: 'rot', raw: price.raw }])
  // The width 400.4 is rounded to 400, and the colour name is not taken as a background, which
  // leaves null.
  expect(drawingOf(lines[0]!, { width: 1920, height: 1080 })).toEqual({
    width: 400,
    height: 300,
    background: null,
    box: [0, 0, 0.5, 1],
    script: '',
  })
})
