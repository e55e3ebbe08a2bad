import { hundredths as rounded, tenths } from '@/common/basics'
import { createEditorHistory, type EditorAction, withoutLooseEnds, withoutRunMarks } from '@/common/editing'
import { project, track } from '@/common/editing/testing'
import type { OwnClip } from '@/common/plan'
import {
  clipEnd,
  computeTracksDuration,
  type EditorState,
  isMainTrack,
  type MediaItem,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { getSfxById, sfxMediaItem } from '@/common/sfx'
import { findMusic, type MusicDeps } from '@/making/music'
import type { ProjectWork } from '@/making/world/projects'
import { agreeing } from './agree'
import { buildFilm, lowered, type Prepared } from './build'
import { captions } from './passes/captions'
import { ending } from './passes/ending'
import { endFade, mixer } from './passes/mixer'
import type { PassWork } from './passes/types'
import { listed, marked, reduced } from './project'

const video = (id: string, name: string, duration: number, more: Partial<MediaItem> = {}): MediaItem => {
  const [width, height] = [1920, 1080]
  return {
    id,
    name,
    type: 'video',
    duration,
    width,
    height,
    fps: 25,
    path: `/p/${id}`,
    url: `x:${id}`,
    ...more,
  }
}
const words = (length: number, name: string) =>
  Array.from({ length: Math.floor(length) }, (_, at) => ({
    text: `${name}${at}`,
    start: at + 0.1,
    end: at + 0.8,
  }))
const sound = (id: string, name: string, duration: number): MediaItem => {
  const isVoice = name.startsWith('Sprecher')
  const narrated = isVoice && { source: 'narration', said: words(duration, 'v') }
  return { id, name, type: 'audio', duration, path: `/p/${id}`, ...narrated }
}
export const MEDIA = [
  video('v1', 'target 1.mp4', 95),
  video('v2', 'target 2.mp4', 44),
  sound('a1', 'Sprecher.wav', 12),
  sound('a2', 'Sprecher 2.wav', 10),
  sound('own', 'meine musik.mp3', 200),
  video('i1', 'Mond', 0, { type: 'image', outsideClip: true }),
  video('i2', 'Mühle', 12, { outsideClip: true }),
  video('s1', 'Ada', 0, { type: 'image', outsideClip: true, sticker: true, width: 400, height: 700 }),
]

export const filmOf = (tracks: TimelineTrack[] = [track('t1', [], { name: 'Main Track' })]) =>
  project(tracks, { media: MEDIA, fps: 25 })

let count = 0
export const music = {
  searchJamendoTracks: async () => {
    const song = {
      id: `j${++count}`,
      source: 'jamendo',
      type: 'audio',
      title: `Song ${count}`,
      duration: 180,
    }
    return { tracks: [{ ...song, preview: 'http://m/1' }], totalResults: 1, page: 1, hasMore: false }
  },
  importStockAsset: async ({ title: name }: { title: string }) => {
    const [source, assetPath] = ['jamendo', '/p/s.mp3']
    return { id: `song${count}`, name, type: 'audio', duration: 180, source, assetPath }
  },
} as unknown as MusicDeps

export interface Wave {
  plan: string | readonly string[]
  runId?: string
  sources?: readonly string[]
  voice?: string
  /** What an earlier plan of the run wished of the captions. */
  captions?: Record<string, unknown>
  /** What the user answers. */
  replace?: boolean
  shorten?: boolean
  unread?: 'without'
  append?: true
  /** What others have made of the film while all was looked for. */
  meanwhile?: EditorState
}

/** Carries out a plan on a film in memory, with all that follows it but pictures; what was asked comes along. */
export async function carriedOut(before: EditorState, wave: Wave) {
  const { plan, runId = 'r1', sources = ['v1', 'v2'], voice, meanwhile = before } = wave
  const of = (ids: readonly string[]) => ids.map((id) => before.media.find((medium) => medium.id === id)!)
  const [narration = null] = voice ? of([voice]) : []
  const parts = {
    text: [plan].flat().join('\n'),
    media: [],
    sources: of(sources),
    narration,
    plannedFor: before,
    runId,
  }
  const asked: string[] = []
  const told: string[] = []
  const names = (clips: readonly OwnClip[]) => [...new Set(clips.map(({ track }) => track))].join()
  const agree = agreeing({
    async askUnread(lines) {
      asked.push(`unread ${lines.length}`)
      return wave.unread ?? 'stop'
    },
    async askNewCut() {
      asked.push('new cut')
      return !wave.append
    },
    async askReplace(clips) {
      asked.push(`replace ${names(clips)}`)
      return wave.replace ?? false
    },
    async askShorten(clips) {
      asked.push(`shorten ${names(clips)}`)
      return wave.shorten ?? false
    },
  })
  const { agreed } = await agree(before, parts)
  const prepared: Prepared = { ...parts, ...agreed }
  const { musicRequest, sfxRequests } = lowered(before, prepared).lowering
  const found =
    musicRequest &&
    (await findMusic({ request: musicRequest, projectPath: '/p', deps: music, now: () => ++count }))
  const effects = Object.fromEntries(sfxRequests.map(({ sfx }) => [sfx, sfxMediaItem(getSfxById(sfx)!, 'x')]))
  let state = meanwhile
  const done: ProjectWork = { changes: [], steps: [] }
  const change = async (actionsFor: (now: EditorState) => readonly EditorAction[]) => {
    const actions = marked(listed(state, actionsFor(state)), runId, state)
    done.changes.push(...actions)
    state = withoutLooseEnds(state, reduced(state, actions))
    return state
  }
  const { actions, lowering } = buildFilm(state, prepared, {
    sounds: { music: found, effects, failed: [] },
    graphics: null,
  })
  await change(() => actions)
  const { sources: used } = parts
  const spoken = { lists: used.map(({ duration = 0, id }) => words(duration, `${id}.`)), error: null }
  const heard = narration && { words: words(narration.duration ?? 0, 'v') }
  const work = {
    project: { runId, projectPath: '/p', done, state: async () => state, change },
    input: { loadSourceWords: async () => [], narration: heard, captionRequestFallback: wave.captions },
    spoken,
    lowering,
    sources: used,
    narration,
    report: told,
    unapplied: told,
    captionRequest: null,
  } as unknown as PassWork
  for (const pass of [captions, ending, mixer, endFade]) await pass.run(work)
  told.push(...lowering.recognizedUnapplied, ...(lowering.filmNotes ?? []))
  return { state, asked, told, done }
}

/** An edit by the user's hand. */
export function byHand(state: EditorState, ...actions: EditorAction[]): EditorState {
  const history = createEditorHistory(state)
  history.apply(actions)
  return withoutRunMarks(state, history.getState(), actions)
}

/** What lies on each track: "Main Track: A 0–6, B 6–12". */
export const shown = ({ tracks }: EditorState): string[] =>
  tracks.flatMap(({ name, clips }) => {
    const places = clips
      .toSorted((a, b) => a.start - b.start)
      .map((clip) => `${clip.title} ${rounded(clip.start)}–${rounded(clipEnd(clip))}`)
    return places.length > 0 ? [`${name}: ${places.join(', ')}`] : []
  })

/** What plays at a moment. */
function at(state: EditorState, time: number): string {
  const here = state.tracks
    .filter(({ hidden }) => !hidden)
    .flatMap((one) =>
      one.clips
        .filter((clip) => clip.start <= time && clipEnd(clip) > time && !clip.disabled)
        .map((clip) => ({ clip, isMuted: one.muted })),
    )
  const pictures = here.filter(({ clip }) => ['video', 'image', 'precomp'].includes(clip.type))
  const covered = pictures.reduce((sum, { clip }) => {
    const { w, h } = (clip.props?.clipRect as { w: number; h: number } | undefined) ?? { w: 100, h: 100 }
    return sum + w * h
  }, 0)
  const heard = here.filter(
    ({ clip, isMuted }) => !isMuted && !clip.audio?.muted && (clip.props?.volume ?? 100) > 0,
  )
  const count = (part: string) => heard.filter(({ clip }) => clip.runPart === part).length
  return [
    pictures.length === 0 ? 'black' : covered < 9900 && 'half black',
    !heard.some(({ clip }) => ['audio', 'video', 'precomp'].includes(clip.type)) && 'silent',
    count('music') > 1 && 'two songs',
    count('voice') > 1 && 'two voices',
  ]
    .filter(Boolean)
    .join(', ')
}

/** Where music fades though it goes on at once with the same song. */
const dips = ({ tracks }: EditorState) =>
  tracks.flatMap(({ clips }) =>
    clips.flatMap((clip) => {
      const end = clipEnd(clip)
      const isNext = ({ start, inPoint = 0 }: TimelineClip) =>
        rounded(start) === rounded(end) && rounded(inPoint) === rounded((clip.inPoint ?? 0) + clip.duration)
      const isFaded = clip.runPart === 'music' && (clip.audio?.fadeOut ?? 0) > 0
      return isFaded && clips.some(isNext) ? [`music dips ${tenths(end)}`] : []
    }),
  )

/** Where a film is black or silent, two songs or voices play at once, or music dips. */
export function faults(state: EditorState): string[] {
  const length = computeTracksDuration(state.tracks)
  const found = dips(state)
  let [from, what] = [0, '']
  for (let time = 0.02; time < length + 0.04; time += 0.04) {
    const now = time < length ? at(state, time) : ''
    if (now === what) continue
    if (what && time - from > 0.1) found.push(`${what} ${tenths(from)}–${tenths(time)}`)
    ;[from, what] = [time, now]
  }
  return found
}

export const lengthOf = (state: EditorState) => rounded(computeTracksDuration(state.tracks))
export const mainOf = (state: EditorState) => state.tracks.find(isMainTrack)!
