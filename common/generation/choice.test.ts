/*
 * Checks how engines are chosen, what a run is estimated to cost, which fields carry pictures to
 * an engine, and the wording rules that the styles must keep. The choices run against the real
 * engine and style lists, so the expected ids, prices and orders change with those tables.
 * Reachability is faked through hasKey. Several style tests compare a filtered list with an empty
 * one, so that a failure shows the offending entries.
 */
import { expect, test } from 'vitest'
import { pickImageEngine, pickVideoEngine, seamlessAlternativeEngine } from './choice'
import { estimateRun } from './estimate'
import { withStyle } from './looks'
import { keepsFirstFrame, startFrameParams, startFrameRejectReason } from './startFrame'
import { STYLE_CATEGORIES, styleById, VIDEO_STYLES } from './styles'
import { VIDEO_ENGINES, videoEngineById } from './videoEngines'

const all = () => true
/**
 * Builds a hasKey that ignores the key service and admits just the listed engine ids, as if the
 * others were unreachable.
 */
const only =
  (...ids: string[]) =>
  (_: string, id: string) =>
    ids.includes(id)

test('the usual engine comes first, and those that can not are named with their reason', () => {
  const needs = { ratioId: '16:9', hasKey: all }
  expect(pickVideoEngine('cinematic', needs)).toMatchObject({
    engine: { id: 'ltx-2.5-local' },
    reasons: ['gut für Cinematisch', 'kostenlos, auf diesem PC'],
    rejected: [],
  })
  const busy = pickVideoEngine(null, { ...needs, seamless: true, hasKey: only('hunyuan-1.5-local') })
  expect(busy).toMatchObject({
    engine: { id: 'hunyuan-1.5-local' },
    reasons: ['exakter Bildanschluss', 'kostenlos, auf diesem PC'],
    rejected: [{ id: 'ltx-2.5-local', why: 'lokaler Server nicht erreichbar' }, { id: 'wan-2.2-s2v-local' }],
  })
  // The paid engine is found through among, which replaces the usual offer. With no style and no
  // seam wanted, the price is the one reason left; toMatchObject compares arrays in full length,
  // so no other may appear.
  const paid = pickVideoEngine(null, { ...needs, among: VIDEO_ENGINES, hasKey: only('kling-v2-master') })
  expect(paid).toMatchObject({ engine: { id: 'kling-v2-master' }, reasons: ['ca. $0.09/s'] })
  // Every key is there, so it is the ratio that refuses the three usual engines.
  const { engine, rejected } = pickVideoEngine('anime', { ratioId: '4:3', hasKey: all })
  expect([engine, rejected.map(({ why }) => why)]).toEqual([null, Array(3).fill('4:3 nicht unterstützt')])
})

// Row by row: an unoffered local wish without reference pictures is upgraded with nothing
// rejected; an unoffered cloud wish is refused and replaced; an offered wish is kept; with one
// engine reachable the other two are named; with none the id is undefined.
test.each([
  ['comfy:flux-schnell', all, 'comfy:qwen-image-2.1-turbo', []],
  ['bfl:flux-2-max', all, 'comfy:qwen-image-2.1-turbo', ['nicht mehr im Angebot']],
  ['comfy:qwen-image-edit', all, 'comfy:qwen-image-edit', []],
  [null, only('comfy:flux-dev'), 'comfy:flux-dev', Array(2).fill('lokaler Server nicht erreichbar')],
  [null, () => false, undefined, Array(3).fill('lokaler Server nicht erreichbar')],
])('who wants pictures by %s gets them', (wish, hasKey, id, reasons) => {
  const choice = pickImageEngine(wish, { hasKey })
  expect([choice.engine?.id, choice.rejected.map(({ why }) => why)]).toEqual([id, reasons])
})

test('an engine that does not hold start pictures has an alternative', () => {
  const loose = { ...videoEngineById('gen4.5')!, firstFrameFidelity: 'weak' as const }
  // Every listed engine must keep the first frame; the weakened copy is the one that fails.
  expect([...VIDEO_ENGINES, loose].filter((engine) => !keepsFirstFrame(engine))).toEqual([loose])
  expect(startFrameRejectReason(loose)).toMatch(/^übernimmt ein Startbild nur als Vorlage/)
  const options = { ratioId: '16:9', hasKey: all }
  expect(seamlessAlternativeEngine(loose, options)?.id).toBe('ltx-2.5-local')
  expect(seamlessAlternativeEngine({ id: 'ltx-2.5-local' }, options)?.id).toBe('wan-2.2-s2v-local')
  expect(seamlessAlternativeEngine(loose, { ratioId: '16:9' })).toBeNull()
})

// A shot counts as at least 45 s of work: 3 * 45 / 3 in parallel = 45 on the second row, and 3 *
// 45 = 135 one after another on the third. An unknown engine still counts as a shot but adds no
// seconds.
test.each([
  ['ltx-2.5-local', 5, { parallelism: 1 }, { costUsd: 0, outputSeconds: 15, wallClockSeconds: 480 }],
  ['seedance-1.5', 2, {}, { costUsd: 0.9, wallClockSeconds: 45 }],
  ['wan-vace-1.3b-local', 5, { distilled: true, sequential: true }, { wallClockSeconds: 135 }],
  ['gone', 5, {}, { shotCount: 3, outputSeconds: 0, wallClockSeconds: 0 }],
])('three shots on %s of %i s with %j', (engineId, quantisedSeconds, pace, estimate) => {
  expect(estimateRun(Array(3).fill({ engineId, quantisedSeconds }), pace)).toMatchObject(estimate)
})

test('pictures go to each engine in its own fields', () => {
  const picture = (base64: string) => ({ base64, mimeType: 'image/png', dataUrl: `data:${base64}` })
  const [start, face, end] = ['s', 'f', 'e'].map(picture)
  const fields = (id: string, ...given: (typeof start | null)[]) =>
    startFrameParams(videoEngineById(id), given[0], given[1], given[2])
  expect(fields('kling-v2-master', start)).toEqual({ imageUrl: 'data:s' })
  expect(Object.keys(fields('ltx-2.5-local', start, face, end))).toHaveLength(6)
  // A face with the same data as the start picture is not sent twice.
  expect(fields('ltx-2.5-local', start, start)).toEqual({ imageBase64: 's', imageMimeType: 'image/png' })
  expect(fields('ltx-2.5-local', null, face)).toEqual({
    referenceBase64: 'f',
    referenceMimeType: 'image/png',
  })
})

test('every style is whole, and each kind has some', () => {
  expect(new Set(VIDEO_STYLES.map(({ id }) => id)).size).toBe(VIDEO_STYLES.length)
  for (const { id } of STYLE_CATEGORIES)
    expect(VIDEO_STYLES.some(({ category }) => category === id)).toBe(true)
  // pickVideoEngine drops ids that it can not find without a word, so a misspelt preference would
  // go unnoticed there.
  for (const { prefer } of VIDEO_STYLES) for (const id of prefer) expect(videoEngineById(id)).not.toBeNull()
})

test('a style forbids no hour, mood or thing that a story may have', () => {
  const ofStories = /\b(?:night|daylight|sunshine|mood|modern (?:objects|clothes|phones|buildings))\b/
  expect(VIDEO_STYLES.filter(({ bible }) => ofStories.test(bible.negative))).toEqual([])
})

test('a style without colours says so in its look, by which people and things are drawn before any shot', () => {
  const isGrey = /monochrome|black and (white|grey)/
  expect(VIDEO_STYLES.filter(({ bible }) => isGrey.test(bible.grade) && !isGrey.test(bible.look))).toEqual([])
})

test('a photographic look without colours, which sheets of people have too, brings no light or weather of a scene', () => {
  const isPhotographic = /(?:black and white|duotone) .*(?:film|footage)/
  const ofScenes = /\b(?:rain|smoke|key light|venetian|silhouettes)\b/
  const looks = VIDEO_STYLES.map(({ bible }) => bible.look).filter((look) => isPhotographic.test(look))
  // The count keeps the next check from passing on an empty list; a further style of this kind has
  // to raise it.
  expect(looks).toHaveLength(3)
  expect(looks.filter((look) => ofScenes.test(look))).toEqual([])
})

test('a request says how its pictures look', () => {
  expect(withStyle('Ein Wal', null)).toBe('Ein Wal')
  // The request's own full stop and space are cut, so just one stop stands before the style.
  expect(withStyle('Ein Wal. ', styleById('noir'))).toMatch(/^Ein Wal\. Style: black and white crime film/)
})
