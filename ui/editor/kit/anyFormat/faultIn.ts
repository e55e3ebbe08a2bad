import { actionWith, createEditorHistory, type EditorAction } from '@/common/editing'
import type { Size } from '@/common/geometry'
import {
  type ClipProps,
  canvasOf,
  type EditorState,
  loadProjectPayload,
  mediumOf,
  type TimelineClip,
  timelineStateOf,
  wholeCompositions,
} from '@/common/project'
import { enlargedToFill } from '../enlarged'
import { takeFormat } from '../format'
import { anyFilm, type Chance, chance, halfOf } from './film'
import { areSeenAlike, seenIn } from './seen'

const WIDE = { width: 1920, height: 1080 }
const OTHERS = [
  { width: 1080, height: 1920 },
  { width: 1080, height: 1080 },
  { width: 1080, height: 1350 },
]

const numberIn = (props: ClipProps, name: string, initial = 0) => Number(props[name] ?? initial)

/** What people do to a clip in another format. */
const CHANGES: Record<string, (clip: TimelineClip, by: Chance, film: EditorState) => ClipProps> = {
  moved: ({ props = {} }, by) => ({
    posX: numberIn(props, 'posX') + by.below(400) - 200,
    posY: numberIn(props, 'posY') + by.below(400) - 200,
  }),
  enlarged: ({ props = {} }, by) => ({ scale: numberIn(props, 'scale', 100) * by.one([0.6, 1.3, 2]) }),
  'put into a half': (clip, by, film) => {
    const medium = mediumOf(clip, film.media)
    const size = medium ? { width: medium.width!, height: medium.height! } : canvasOf(film)
    return medium || clip.type === 'precomp' ? halfOf(by, size, canvasOf(film), clip.props?.rotation) : {}
  },
  filling: (clip, _, film) =>
    clip.mediaId
      ? { fitMode: 'cover', ...enlargedToFill(clip, mediumOf(clip, film.media), canvasOf(film)) }
      : {},
}

const clipsIn = (state: EditorState) =>
  wholeCompositions(state).flatMap(({ id: compositionId, tracks }) =>
    tracks.flatMap(({ clips }) => clips.map((clip) => ({ clip, compositionId }))),
  )

/** What somebody sees elsewhere in a film that was changed in another format. */
export function faultIn(seed: number): string | null {
  const by = chance(seed)
  const { apply, getState, dispatch } = createEditorHistory(anyFilm(by))
  const story: string[] = []
  const become = (size: Size) => takeFormat({ apply, getState }, size)
  /** What changes no picture. */
  const between = {
    nothing: () => {},
    nested: () => {
      const clips = getState().tracks.flatMap((track) => track.clips)
      // What follows a clip goes into a composition with it.
      const first = clips.some(({ parentClipId }) => parentClipId) ? 0 : by.below(2)
      const clipIds = clips.slice(first).map(({ id }) => id)
      apply([{ type: 'PRECOMPOSE_CLIPS', payload: { clipIds, name: 'Szene' } }])
    },
    dissolved: () => {
      for (const { clip } of clipsIn(getState()))
        if (clip.type === 'precomp') apply([{ type: 'FLATTEN_COMPOSITION', payload: { clipId: clip.id } }])
    },
    opened: () => {
      const payload = loadProjectPayload(JSON.parse(JSON.stringify(timelineStateOf(getState()))))
      dispatch({ type: 'LOAD_PROJECT', payload } as EditorAction)
    },
    'seen otherwise': () => become(by.one(OTHERS)),
    'twice as fine': () => {
      const { width, height } = canvasOf(getState())
      become({ width: 2 * width, height: 2 * height })
    },
  }
  const anything = () => {
    const name = by.one(Object.keys(between) as (keyof typeof between)[])
    story.push(name)
    between[name]()
  }
  anything()
  become(WIDE)
  const there = by.one(OTHERS)
  const formats = { wide: seenIn(getState()), there: new Map<string, number[]>() }
  become(there)
  const moved = new Set<string>()
  for (let i = 0; i < 1 + by.below(3); i++) {
    const { clip, compositionId } = by.one(clipsIn(getState()))
    const name = by.one(Object.keys(CHANGES))
    story.push(`${clip.id} (${clip.type}) ${name}`)
    const props = CHANGES[name]!(clip, by, getState())
    // What moves on its way does so elsewhere.
    const ways = Object.entries(clip.keyframes ?? {}).flatMap(([property, keys = []]) => {
      const by =
        numberIn(props, property) - numberIn(clip.props ?? {}, property, property === 'scale' ? 100 : 0)
      const keyframes = keys.map((key) => ({ ...key, value: Number(key.value) + by }))
      const action = actionWith('SET_KEYFRAMES', { clipId: clip.id, property, keyframes })
      return property in props && by ? [actionWith('IN_COMPOSITION', { compositionId, action })] : []
    })
    apply([{ type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, compositionId, props } }, ...ways])
    if (name === 'moved' && clip.props?.isOnPicture) moved.add(clip.id)
  }
  for (const { clip } of clipsIn(getState())) if (moved.has(clip.parentClipId ?? '')) moved.add(clip.id)
  formats.there = seenIn(getState())
  for (const [format, size] of [
    ['wide', WIDE],
    ['there', there],
    ['wide', WIDE],
  ] as const) {
    anything()
    become(size)
    const now = seenIn(getState())
    for (const [id, places] of formats[format])
      if (now.has(id) && !moved.has(id) && !areSeenAlike(places, now.get(id)))
        return `${story.join(', ')}: ${id} in ${format}\n${places.map(Math.round)}\n${now.get(id)!.map(Math.round)}`
    // What a mark points at is the same in all formats.
    formats[format] = now
    if (format === 'there') moved.clear()
  }
  return null
}
