import { expect, test } from 'vitest'
import { byId, hundredths } from '@/common/basics'
import { actionWith } from '@/common/editing'
import { type Chance, chance } from '@/common/editing/anyEdit/chance'
import { clip, track } from '@/common/editing/testing'
import { clipsOfPart, endOfCut, type readPlan } from '@/common/plan'
import { clipEnd, type EditorState, type TimelineClip } from '@/common/project'
import { planSounds, sourceTimeAt } from '@/common/timeline'
import { TRANSITION_CATALOGUE } from '@/common/transitions'
import { byHand, carriedOut, filmOf, mainOf } from './testing'

type Kind = NonNullable<ReturnType<typeof readPlan>[number]['kind']>

const NAMES = ['Anfang', 'Mitte', 'Schluss'] as const
const LEVELS = ['-6 dB', '50 %', 'stumm', '+3 dB'] as const
const BEDS = ['"jazz"', '"soft piano", warm, 18 dB', '"drums", instrumental'] as const
const BOXES = ['0%,50%,100%,50%', '5%,5%,30%,30%'] as const
/** Of these, two films have one, or others draw them. */
const SHARED = () => ''

/** What a plan may say beside its shots. */
const LINES: Record<Kind, (by: Chance) => string> = {
  'clear track': SHARED,
  Format: SHARED,
  Ende: SHARED,
  Grafik: SHARED,
  Clip: SHARED,
  Thumbnail: () => 'Thumbnail: cover.png',
  Ausgabe: () => 'Ausgabe: film.mp4',
  Insert: (by) =>
    `Insert [${by.one(['Mühle', 'Mond'])}]: Inserts at ${by.below(12)} for ${1 + by.below(4)} s`,
  Sticker: (by) => `Sticker [Ada]: Stickers at ${by.below(12)} for 2 s`,
  Sprecher: (by) => `Sprecher: Voice at ${by.below(3)}`,
  'Auf Box begrenzen': (by) => `- Auf Box begrenzen [${by.one(NAMES)}]: ${by.one(BOXES)}`,
  Übergang: (by) => `Übergang [Schluss]: ${by.one(TRANSITION_CATALOGUE).id} 0.5 s`,
  'Clip-Typ': (by) => `Clip-Typ [${by.one(NAMES)}]: ${by.one(['Dialog', 'Atmo', 'SFX'])}`,
  Spur: (by) => `Spur [${by.one(['Main Track', 'Music', 'Voice'])}]: ${by.one(LEVELS)}`,
  'Auto-Ducking': (by) => `Auto-Ducking [Music] [${by.one(['Main Track', 'Voice'])}]: 9 dB`,
  Musik: (by) => `Musik: Music at ${by.one([0, 0, 2])} — ${by.one(BEDS)}`,
  Sound: (by) =>
    `Sound [${by.one(['pop', 'whoosh'])}]: at ${by.one([...NAMES.map((name) => `[${name}]`), '5'])}`,
  Untertitel: (by) => `Untertitel: {"words_per_line": ${1 + by.below(5)}}`,
}

function anyPlan(by: Chance, file: number) {
  const shots = NAMES.map((name) => {
    const [from, length] = [by.below(300) / 10, 4 + by.below(40) / 10]
    return `Clip [${name}]: Main Track from ${from} for ${length} s — target ${file}.mp4`
  })
  const more = Object.values(LINES).flatMap((line) => (by.below(3) && line(by)) || [])
  const voice = by.below(2) ? `a${file}` : undefined
  return { plan: [...shots, ...more], sources: [`v${file}`], voice, runId: `r${file}` }
}

/** Drawn on a track, it would go on under whatever follows. */
const FADED = [
  { time: 4, value: 100 },
  { time: 6, value: 0 },
]

/** With captions, music, a narrator, a sticker and a title. */
function cutByHand(by: Chance, more: Partial<TimelineClip> = {}): EditorState {
  const length = 6 + by.below(40) / 10
  const on = (name: string, type: 'video' | 'audio' | 'text', ...clips: TimelineClip[]) =>
    track(name, clips, { name, type })
  const text = (id: string) => clip(id, 1, 2, { type: 'text', title: id, props: { text: id }, ...more })
  const sound = (mediaId: string, duration: number, props = {}) =>
    clip(mediaId, 0, duration, { type: 'audio', mediaId, props, ...more })
  const shot = (id: string, start: number) => clip(id, start, length / 2, { mediaId: 'v1', ...more })
  const film = filmOf([
    on('Titel', 'text', text('Titel')),
    on('Untertitel', 'text', text('Guten Tag')),
    on('Stickers', 'video', clip('logo', 1, 4, { type: 'image', mediaId: 's1', ...more })),
    {
      ...track('t1', [shot('a', 0), shot('b', length / 2)], { name: 'Main Track' }),
      ...(by.below(4) === 0 && { automationKeyframes: { volume: FADED } }),
    },
    on('Music', 'audio', sound('own', length)),
    on('Voice', 'audio', sound('a1', 5, { isSpeech: true })),
    { ...on('Audio 1', 'audio'), isMainAudioTrack: true, muted: by.below(4) === 0 },
  ])
  return {
    ...film,
    trackControls: { t1: { volume: by.one([100, 50]) }, 'Audio 1': { volume: by.one([100, 50]) } },
  }
}

const CLEAR = 'clear track [Main Track]'
const WORDS = 'Untertitel: {"words_per_line": 3}'
const ENDING = 'Ende: {"holdS": 1.5}'

const FIRST: Record<string, (by: Chance) => EditorState | Promise<EditorState>> = {
  'a cut by hand': cutByHand,
  'a film that made itself': (by) => cutByHand(by, { runId: 'auto' }),
  async 'a film of a run'(by) {
    const { plan, ...wave } = anyPlan(by, 1)
    const { state } = await carriedOut(filmOf(), { ...wave, plan: by.below(2) ? [...plan, ENDING] : plan })
    const clipIds = mainOf(state).clips.map(({ id }) => id)
    const nesting = actionWith('PRECOMPOSE_CLIPS', { clipIds: clipIds.slice(0, 2), name: 'Szene' })
    return by.below(3) ? state : byHand(state, nesting)
  },
}

/** What is seen, from top to bottom, and heard from one moment to another, but for some songs. */
function played(film: EditorState, from: number, to: number, without: readonly string[] = []): string[][] {
  const seen = film.tracks.filter(({ type, hidden }) => type !== 'audio' && !hidden)
  const sounds = planSounds({ ...film, speech: undefined, mediaById: byId(film.media) })
  // Each search finds another song.
  const nameOf = ({ mediaId = '', type }: TimelineClip) => mediaId?.replace(/^song\d+$/, 'song') || type
  const at = (time: number) => {
    const here = seen.flatMap(({ clips }) =>
      clips.filter((one) => !one.disabled && one.start <= time && clipEnd(one) > time),
    )
    const pictures = here.map((one) => {
      const { volume: _, isDuckable: __, ...look } = one.props ?? {}
      const moment = one.type === 'video' && hundredths(sourceTimeAt(one, time - one.start))
      return [nameOf(one), moment, one.transitionIn?.type, one.transitionOut?.type, look]
    })
    const heard = sounds.flatMap(({ clip: one, pieces, volumeAt, levelAt }) => {
      const piece = pieces.find(({ start, end }) => start <= time && time < end)
      const level = hundredths(volumeAt(time) * levelAt(time))
      if (!piece || level === 0 || without.includes(one.mediaId ?? '')) return []
      return [[nameOf(one), hundredths(piece.source + (time - piece.start) * piece.rate), level]]
    })
    return [...pictures, ...heard.sort()].map((one) => JSON.stringify(one))
  }
  // Beside all times that are written in plans.
  return Array.from({ length: Math.floor((to - from) / 0.239173) }, (_, i) =>
    at(from + 0.01371 + i * 0.239173),
  )
}

const idsOf = (clips: readonly TimelineClip[]) => clips.flatMap(({ mediaId }) => mediaId ?? [])

/** What one film has and the other lacks, at the first moment at which they differ. */
function difference(was: string[][], is: string[][]) {
  const i = was.findIndex((moment, at) => moment.join() !== is[at]?.join())
  const lacks = (some: string[] = [], others: string[] = []) => some.filter((one) => !others.includes(one))
  return i < 0 ? [] : [`moment ${i}: ${lacks(was[i], is[i])} → ${lacks(is[i], was[i])}`]
}

/** Music fades out with its film, and sounds give way to those who are about to speak. */
const [FADE_S, EARLY_S, LATE_S] = [2, 0.3, 0.7]

/** FILMS=1000 plays more of them and tells of each difference. */
const FILMS = Number(process.env.FILMS ?? 20)

test.each(Object.keys(FIRST))(
  'whatever film follows %s, it is what it would be alone, and the first one stays as it is',
  async (name) => {
    const told: string[] = []
    for (let seed = 1; seed <= FILMS; seed++) {
      const by = chance(seed)
      const first = await FIRST[name]!(by)
      const isEnded = mainOf(first).clips.some(({ isEnding }) => isEnding)
      const begins = endOfCut(first)
      const songs = idsOf(clipsOfPart(first, 'music'))
      const firstOf = (film: EditorState) => [
        ...played(film, 0, begins - FADE_S),
        ...played(film, begins - FADE_S, begins - EARLY_S, songs),
      ]
      const second = anyPlan(by, 2)
      // Of their own film, people have all stay.
      if (name === 'a cut by hand' && by.below(2)) second.plan.unshift(CLEAR)
      const { state } = await carriedOut(first, { ...second, append: true })
      const plan = isEnded ? [...second.plan, ENDING] : second.plan
      const { state: alone } = await carriedOut(filmOf(), { ...second, plan })
      const length = Math.max(...mainOf(alone).clips.map(clipEnd))
      const isSung = clipsOfPart(alone, 'music').length > 0
      const differences = [
        ...difference(firstOf(first), firstOf(state)),
        ...difference(
          played(alone, LATE_S, length),
          played(state, begins + LATE_S, begins + length, isSung ? [] : songs),
        ),
      ]
      // Its run looks at it once more.
      const { plan: third, ...wave } = anyPlan(by, 2)
      for (const again of [
        [CLEAR, ...third],
        ['Musik: Music at 0 — "soul"', 'Spur [Main Track]: 50 %', WORDS],
      ]) {
        const [anew, alike] = await Promise.all(
          [state, alone].map((film) => carriedOut(film, { ...wave, plan: again, replace: true })),
        )
        const end = Math.max(...mainOf(alike!.state).clips.map(clipEnd))
        // A song that is replaced is remembered, and under the first film lay another one.
        const beds = [anew, alike].flatMap((one) => clipsOfPart(one!.state, 'music'))
        const bare = (film: EditorState, from: number, to: number) => played(film, from, to, idsOf(beds))
        differences.push(
          ...difference(firstOf(first), firstOf(anew!.state)),
          ...difference(bare(alike!.state, LATE_S, end), bare(anew!.state, begins + LATE_S, begins + end)),
        )
      }
      // The first one is cut anew from its own video, in another run.
      if (name === 'a film of a run') {
        const { plan: third, ...wave } = anyPlan(by, 1)
        const { state: anew } = await carriedOut(state, { ...wave, plan: [CLEAR, ...third], runId: 'r3' })
        const { start } = mainOf(anew).clips.find(({ mediaId }) => mediaId === 'v2')!
        const others = isSung ? [] : idsOf([state, anew].flatMap((film) => clipsOfPart(film, 'music')))
        const secondOf = (film: EditorState, from: number) =>
          played(film, from + LATE_S, from + length - FADE_S, others)
        differences.push(...difference(secondOf(state, begins), secondOf(anew, start)))
      }
      if (differences.length > 0) told.push([`film ${seed}`, ...second.plan, ...differences].join('\n  '))
    }
    if (process.env.FILMS) console.log(`${told.length} of ${FILMS}\n${told.join('\n')}`)
    expect(told).toEqual([])
  },
  600_000,
)
