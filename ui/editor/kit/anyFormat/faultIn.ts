import { createEditorHistory, type EditorAction } from '@/common/editing'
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
  const become = (size: Size) => takeFormat({ apply, getState }, size)
  const story: string[] = []
  const nest = () => {
    const ids = getState()
      .tracks.slice(by.below(2))
      .flatMap(({ clips }) => clips.map(({ id }) => id))
    if (by.below(3) === 0) apply([{ type: 'PRECOMPOSE_CLIPS', payload: { clipIds: ids, name: 'Szene' } }])
  }
  const reopen = () => {
    const payload = loadProjectPayload(JSON.parse(JSON.stringify(timelineStateOf(getState()))))
    dispatch({ type: 'LOAD_PROJECT', payload } as EditorAction)
  }
  nest()
  const there = by.one(OTHERS)
  const formats = { first: seenIn(getState()), there: new Map<string, number[]>() }
  const moved = new Set<string>()
  const compare = (format: keyof typeof formats) => {
    const now = seenIn(getState())
    for (const [id, places] of formats[format])
      if (!moved.has(id) && !areSeenAlike(places, now.get(id)))
        return `${story.join(', ')}: ${id} in ${format}\n${places.map(Math.round)}\n${now.get(id)?.map(Math.round)}`
    return null
  }
  become(there)
  for (let i = 0; i < 1 + by.below(3); i++) {
    const { clip, compositionId } = by.one(clipsIn(getState()))
    const name = by.one(Object.keys(CHANGES))
    const props = CHANGES[name]!(clip, by, getState())
    story.push(`${clip.id} (${clip.type}) ${name}`)
    apply([{ type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, compositionId, props } }])
    if (name === 'moved' && clip.props?.isOnPicture) moved.add(clip.id)
  }
  for (const { clip } of clipsIn(getState())) if (moved.has(clip.parentClipId ?? '')) moved.add(clip.id)
  formats.there = seenIn(getState())
  if (by.below(3) === 0) reopen()
  if (by.below(3) === 0) become(by.one(OTHERS))
  for (const [size, format] of [
    [WIDE, 'first'],
    [there, 'there'],
    [WIDE, 'first'],
  ] as const) {
    become(size)
    const fault = compare(format)
    if (fault) return fault
    // What a mark points at is the same in all formats.
    formats[format] = seenIn(getState())
    if (format === 'there') moved.clear()
  }
  return null
}
