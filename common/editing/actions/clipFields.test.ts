/*
 * Checks the rows of CLIP_FIELDS against what the reducer's actions do to a clip. One clip is
 * filled in all its fields; an action is run on it, and the fields that came back empty, or kept
 * their values, are compared with those that the rows predict. A field added to the clip type
 * therefore has to be filled in here, and its row has to agree with the actions tested. The later
 * tests follow the ids by which clips name one another through copying, nesting, cutting and
 * deleting.
 */
import { expect, test } from 'vitest'
import { CLIP_FIELDS, type ClipField, type ClipFieldName, type TimelineClip } from '@/common/project'
import { clip, clipOf, project, run, track } from '../testing'

const transition = { type: 'dissolve', duration: 0.5 }
const fade = (linkedClipId: string) => ({ duration: 0.5, type: 'constantPower' as const, linkedClipId })
const keyframes = [{ id: 'k', time: 2, value: 50 }]

/** A clip of which no field is empty. */
const full: Required<TimelineClip> = {
  id: 'A',
  type: 'video',
  start: 4,
  duration: 4,
  title: 'A',
  name: 'a',
  runId: 'run',
  notes: 'n',
  runPart: 'cut',
  planName: 'p',
  labelColor: '#f00',
  rating: 'good',
  locked: false,
  shy: true,
  isEnding: true,
  essentialSoundType: 'music',
  mediaId: 'm',
  takeOf: 'm0',
  takeFrom: 1,
  url: 'u',
  path: '/m',
  src: 's',
  thumbnail: 't',
  inPoint: 0,
  outPoint: 4,
  sourceIn: 0,
  sourceOut: 4,
  originalDuration: 60,
  useProxy: true,
  sfxId: 'x',
  cameraBegan: 4,
  isReversed: false,
  reversedMediaPath: '/r',
  reversedSourceIn: 0,
  reversedSourceOut: 4,
  isFreezeFrame: false,
  freezeSourceTime: 1,
  frameBlending: 'off',
  meshDensity: 'low',
  isCaption: true,
  compositionId: 'none',
  preserveFrameRate: true,
  collapseTransformations: true,
  continuouslyRasterize: true,
  graphicDocument: {},
  effectId: 'e',
  effectParams: {},
  enabled: true,
  enable3D: true,
  modelData: {},
  isToneGenerator: false,
  toneParams: {},
  disabled: false,
  guideLayer: true,
  groupId: 'g',
  linkedClipId: 'S',
  linkedVideoClipId: 'S',
  sfxForClipId: 'P',
  parentClipId: 'P',
  parentPieces: ['P', 'Q'],
  trackMatteSource: 'P',
  trackMatteType: 'luma',
  blendMode: 'multiply',
  preserveTransparency: true,
  transition,
  hiddenHead: 1,
  hiddenTail: 1,
  early: 1,
  transitionIn: transition,
  transitionOut: transition,
  markers: [{ id: 'mark', time: 1 }],
  renderedFrom: clip('older', 0, 4),
  speed: { mode: 'standard', rate: 1 },
  timeRemap: { enabled: false, keyframes },
  props: { scale: 60 },
  keyframes: { opacity: keyframes },
  sourceTextKeyframes: [{ time: 1, value: 'w' }],
  animation: { in: { presetId: 'fade-in', durationMs: 9000 } },
  effectInstances: [
    { instanceId: 'i', effectId: 'blur', name: '', enabled: true, params: {}, keyframes: {} },
  ],
  effects: [{ id: 'e', type: 'blur' }],
  bezierMasks: [{ id: 'b', name: 'b', vertices: [] }],
  paintStrokes: [],
  puppetPins: [],
  stabilization: { status: 'applied', corrections: [], cropRect: null },
  simpleColor: {},
  captionData: { text: 'w' },
  audio: { volume: 50 },
  crossfadeIn: fade('before'),
  crossfadeOut: fade('after'),
}

/**
 * The clips that the full one names by id, before, after, P, Q and S, exist here. A reference
 * missing after an action was thus dropped by that action, and not because its clip was never
 * there.
 */
const film = (own: TimelineClip = full) =>
  project([
    track('v2', [clip('before', 0, 4), own, clip('after', 8, 4)]),
    track('v1', [clip('P', 0, 9), clip('Q', 9, 3)]),
    track('a1', [clip('S', 4, 4, { type: 'audio' })]),
  ])

/**
 * Both helpers below filter these rows in the table's order, so their lists can be compared with
 * toEqual without sorting.
 */
const rows = Object.entries<ClipField>(CLIP_FIELDS) as [ClipFieldName, ClipField][]
/**
 * Only null and undefined count as lost. Fields that are false, 0 or an empty list, such as
 * locked, inPoint and paintStrokes, count as kept.
 */
const lost = (one: TimelineClip) => rows.map(([name]) => name).filter((name) => one[name] == null)
const where = (isMeant: (row: ClipField) => boolean) =>
  rows.filter(([, row]) => isMeant(row)).map(([name]) => name)
/**
 * Rendering needs a clip that does not already have an original in renderedFrom. The same object
 * then serves as the expected value after restoring.
 */
const { renderedFrom: _, runId: __, ...unrendered } = full

test('a cut takes from each piece what lay on the edge that it lost, and nothing else', () => {
  // A lies from 4 to 8. A_a keeps 4 to 6 and loses the old end, A_b keeps 6 to 8 and loses the old
  // start.
  const cut = run(film(), { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: 6 } })
  expect(lost(clipOf(cut, 'A_a'))).toEqual(where(({ of }) => of === 'end'))
  expect(lost(clipOf(cut, 'A_b'))).toEqual(where(({ of }) => of === 'start'))
})

test('a clip that plays its own film lies, ends and is called as before, and its original comes back whole', () => {
  const replaced = run(film(unrendered), {
    type: 'REPLACE_WITH_RENDER',
    payload: { clipId: 'A', mediaId: 'r', format: 'mp4' },
  })
  const stays = where(({ of }) => ['between', 'start', 'end', 'note'].includes(of))
  // Pairs of name and value, so that a failure shows which field differs.
  const valuesOf = (one: TimelineClip) => stays.map((name) => [name, one[name]])
  expect(valuesOf(clipOf(replaced, 'A'))).toEqual(valuesOf(unrendered))
  const back = run(replaced, { type: 'RESTORE_RENDERED_CLIP', payload: { clipId: 'A' } })
  // The comparison is of the whole clip, not only of the fields in stays, but toEqual overlooks
  // keys whose value is undefined.
  expect(clipOf(back, 'A')).toEqual(unrendered)
})

test('a frozen picture has no sound, no edges and nothing that runs', () => {
  const frozen = run(film(), {
    type: 'FREEZE_FRAME',
    payload: { clipId: 'A', freezeTime: 6, duration: 2 },
  })
  // One of these reasons is enough for a field to go. Fields that meet none of them must still
  // have a value in the frozen piece.
  const gone = where(
    ({ of, changes, ties, runs }) =>
      of === 'start' || of === 'end' || changes === 'sound' || ties === 'partner' || runs === true,
  )
  expect(lost(clipOf(frozen, 'A_freeze'))).toEqual(gone)
})

/** The ids of all clips that a clip names. */
const namedBy = (one: TimelineClip) =>
  where(({ names }) => names === 'clips').flatMap((name) => {
    // An id can be held in three forms: bare, in a list, or inside a crossfade. From the full clip
    // come S, P, Q, before and after, some of them repeatedly; an empty field adds nothing.
    const value = one[name] as string | string[] | { linkedClipId: string } | null | undefined
    return value && typeof value === 'object' && 'linkedClipId' in value ? value.linkedClipId : (value ?? [])
  })

test('a copy names what was copied with it, and whom it follows if that one is still there', () => {
  const copied = run(
    film(),
    { type: 'SELECT_CLIPS', payload: ['A', 'P'] },
    { type: 'COPY_CLIPS' },
    { type: 'PASTE_CLIPS', payload: { pasteTime: 20 } },
  )
  // The film ends at 12, so whatever starts at 20 or later was pasted.
  const pasted = copied.tracks.flatMap(({ clips }) => clips).filter(({ start }) => start >= 20)
  const leader = pasted.find(({ title }) => title === 'P')!
  const copy = pasted.find(({ title }) => title === 'A')!
  // P was copied too, so the copy follows the new P. Q was not copied but is still in the project,
  // and parentPieces goes on naming it. S and the two neighbours were not copied either, and their
  // names must be gone. A set is compared because several fields name the same leader.
  expect(new Set(namedBy(copy))).toEqual(new Set([leader.id, 'Q']))
})

test('cameras of a multicam sequence name no clips outside of it', () => {
  const { compositions } = run(film(), {
    type: 'CREATE_MULTICAM_SEQUENCE',
    payload: { clipIds: ['A', 'after'] },
  })
  const cameras = compositions.at(-1)!.tracks.flatMap(({ clips }) => clips)
  // Without this check the next one would also pass if no cameras had been made at all.
  expect(cameras.length).toBeGreaterThan(1)
  expect(cameras.flatMap(namedBy)).toEqual([])
})

test('a composition is tied to others in place of its only clip', () => {
  const nested = run(film({ ...full, captionData: undefined, isCaption: undefined }), {
    type: 'PRECOMPOSE_CLIPS',
    payload: { clipIds: ['A'], name: 'Innen' },
  })
  const whole = nested.tracks[0]!.clips.find(({ type }) => type === 'precomp')!
  const inner = nested.compositions.at(-1)!.tracks.flatMap(({ clips }) => clips)[0]!
  // Rows without ties give undefined, for which includes answers false; the exclamation mark only
  // satisfies the type.
  const ties = where(({ ties }) => ['leader', 'matte', 'ground'].includes(ties!))
  const valuesOf = (one: TimelineClip) => ties.map((name) => [name, one[name]])
  expect(valuesOf(whole)).toEqual(valuesOf(full))
  // The ties must have moved and not been doubled: the clip inside has none of those that the
  // composition's clip now carries.
  expect(valuesOf(inner)).toEqual(ties.map((name) => [name, undefined]))
})

// Cutting before at 2 leaves before_b from 2 to 4, which now touches A, so the fade must name that
// piece. After deleting there is no neighbour left to name.
test.each([
  ['cut', { type: 'SPLIT_CLIP', payload: { clipId: 'before', splitTime: 2 } }, 'before_b'],
  ['deleted', { type: 'DELETE_CLIP', payload: { clipId: 'before' } }, undefined],
] as const)('a sound that fades into a locked one can be %s', (_name, action, fadesFrom) => {
  const held = { ...unrendered, locked: true }
  const edited = run(film(held), action)
  // Holds in both cases, as the pieces of a cut have ids of their own. It proves that the edit
  // took place beside the locked clip.
  expect(edited.tracks[0]!.clips.some(({ id }) => id === 'before')).toBe(false)
  expect(clipOf(edited, 'A').crossfadeIn?.linkedClipId).toBe(fadesFrom)
})
