import { expect, test } from 'vitest'
import { clipVolumeAt } from '@/common/audio'
import { hundredths } from '@/common/basics'
import { actionWith, type EditorAction, sameShot } from '@/common/editing'
import { clip, track } from '@/common/editing/testing'
import { clipEnd, type EditorState, isMainTrack, type PropsPatch, type TimelineClip } from '@/common/project'
import { byHand, carriedOut, faults, filmOf, lengthOf, mainOf, type Wave } from './testing'

/** Three films of runs that people work on for weeks, and have cut anew in between. */
const piece = (name: string, from: number, length = 6, file = 1) =>
  `Clip [${name}]: Main Track from ${from} for ${length} s — target ${file}.mp4`
const picture = (name: string, length: number) => `Insert [${name}]: Main Track for ${length} s`
const box = (name: string, place: string) => `- Auf Box begrenzen [${name}]: ${place}`
const shared = (at: number, length: number) => [
  box('Frage', '0%,50%,100%,50%'),
  `Insert [Mühle]: Inserts at ${at} for ${length} s`,
  box('Mühle', '0%,0%,100%,50%'),
]
const [CLEAR, UPRIGHT, SILENT] = ['clear track [Main Track]', 'Format: 9:16', 'Sprecher: keiner']
const WISHES = [
  'Musik [Music 1]: Music at 0 — "jazz", 18 dB',
  'Untertitel: {"words_per_line": 3, "color_hex": "#ffee00"}',
  'Ende: {"holdS": 1.5, "text": {"text": "Danke!"}}',
]
const [kickOff, chance, goal] = [piece('Anpfiff', 2), piece('Chance', 20, 6, 2), piece('Tor', 40)]
const [hello, question, answer] = [piece('Hallo', 2, 4), piece('Frage', 6), piece('Antwort', 20, 8)]
const whistle = piece('Abpfiff', 80)

const FILMS: [name: string, from: Partial<Wave>, first: string[], cuts: string[][]][] = [
  [
    'match with a commentary and a scoreboard',
    { voice: 'a1' },
    [
      ...[kickOff, chance, goal, piece('Jubel', 60), whistle, 'Übergang [Tor]: whip-pan'],
      ...['Sprecher: Voice at 1', 'Insert [Mond]: Inserts at 0 for 30 s', box('Mond', '2%,2%,20%,10%')],
      'Insert [Mühle]: Inserts 2 at 7 for 3 s',
    ],
    [
      [piece('Tor', 40, 5), piece('Abpfiff', 80, 3)],
      [UPRIGHT, kickOff, chance, goal, whistle],
      [goal, kickOff, chance, whistle],
    ],
  ],
  [
    'talk that shares its frame',
    {},
    [
      ...[hello, question, ...shared(4, 6), answer, piece('Gast', 10, 6, 2)],
      ...['Sticker [Ada]: Stickers at 12 for 3 s', 'Sound [pop]: at 12'],
    ],
    [
      [piece('Frage', 6, 5), ...shared(0, 5)],
      [UPRIGHT, hello, question, ...shared(4, 6), answer],
      [answer, hello, question, ...shared(12, 6)],
    ],
  ],
  [
    'story that a narrator tells',
    { sources: [], voice: 'a1' },
    [picture('Mond', 4), picture('Mühle', 5), picture('Ada', 4), 'Sprecher: Voice at 0'],
    [
      [picture('Mühle', 4)],
      [UPRIGHT, picture('Mond', 4), picture('Mühle', 5), picture('Ada', 4)],
      [picture('Mühle', 6), picture('Mond', 7)],
    ],
  ],
]

const all = ({ tracks }: EditorState) => tracks.flatMap(({ clips }) => clips)
const inOrder = (state: EditorState) => mainOf(state).clips.toSorted((a, b) => a.start - b.start)
const shotsOf = (state: EditorState) => inOrder(state).filter(({ isEnding }) => !isEnding)
const endOf = (state: EditorState) => clipEnd(inOrder(state).at(-1)!)

function weekOfWork(before: EditorState, week: number): EditorState {
  let film = before
  const edit = (...actions: EditorAction[]) => {
    film = byHand(film, ...actions)
  }
  const set = ({ id: clipId }: TimelineClip, props: PropsPatch) =>
    edit(actionWith('UPDATE_CLIP_PROPS', { clipId, props }))
  const [first, second, third, fourth] = shotsOf(film)
  const part = (name: string) => all(film).filter(({ runPart }) => runPart === name)
  set(first!, { saturation: 10 * week, volume: 40 + week })
  for (const one of part('music')) set(one, { volume: 12 })
  for (const one of part('voice')) set(one, { volume: 80 })
  for (const one of part('insert')) if (one.title === 'Mond' && one !== first) set(one, { posX: week })
  const caption = part('caption').filter(({ runId }) => runId)[1]
  if (caption) set(caption, { text: `von Hand ${week}` })
  if (week === 1 && second) {
    const clipIds = [first!, second].map(({ id }) => id)
    edit(actionWith('PRECOMPOSE_CLIPS', { clipIds, name: 'Szene', compositionId: `scene ${first!.id}` }))
  }
  if (week === 2) edit(actionWith('SPLIT_CLIP', { clipId: first!.id, splitTime: first!.start + 1.5 }))
  if (week > 0) return film
  set(second!, { scale: 140, posX: 30 })
  if (second!.type === 'video') edit(actionWith('EXTRACT_AUDIO_FROM_CLIP', { clipId: second!.id }))
  if (third) set(third, { brightness: 20 })
  if (fourth) edit(actionWith('DELETE_SELECTED_CLIPS', { clipIds: [fourth.id], forceRipple: true }))
  const title = clip('title', 0.5, 2, { type: 'text', title: 'Mein Titel', props: { text: 'Mein Titel' } })
  const song = clip('song', 0, endOf(film), { type: 'audio', mediaId: 'own', title: 'Lied' })
  edit(
    actionWith('ADD_TRACK', {
      track: track('titles', [title], { name: 'Titel', type: 'text' }),
      position: 0,
    }),
    actionWith('ADD_TRACK', { track: track('songs', [song], { name: 'Lieder', type: 'audio' }) }),
  )
  return film
}

/** How a shot looks and sounds, wherever its sound lies. */
function asMade(film: EditorState, shot: TimelineClip) {
  const { saturation, brightness, clipRect, scale, posX } = shot.props!
  const pair = film.linkedPairs.find(({ videoClipId }) => videoClipId === shot.id)
  const sound = all(film).find(({ id }) => id === pair?.audioClipId) ?? shot
  // Within a part of the frame, its size is the plan's.
  return { saturation, brightness, ...(!clipRect && { scale, posX }), volume: clipVolumeAt(sound, 1) }
}

/** What is seen, heard or read twice at once. */
function doubled(film: EditorState): string[] {
  const clips = all(film)
  const isSame = (a: TimelineClip, b: TimelineClip) =>
    a.mediaId
      ? a.mediaId === b.mediaId && a.type === b.type
      : a.runPart === 'caption' && b.runPart === 'caption'
  return clips.flatMap((one, at) =>
    clips
      .slice(at + 1)
      .filter((other) => one.start < clipEnd(other) - 0.02 && other.start < clipEnd(one) - 0.02)
      .filter((other) => isSame(one, other))
      .map((other) => `${one.title} and ${other.title}`),
  )
}

/** What left a film, and nobody was told. */
function unnamed(before: EditorState, now: EditorState, told: string): string[] {
  const there = new Set(all(now).flatMap(({ id, title, planName }) => [id, planName ?? title]))
  return before.tracks.flatMap((home) =>
    home.clips
      .filter(({ id, title, planName }) => !there.has(id) && !there.has(planName ?? title))
      .filter(
        ({ isEnding, sfxForClipId, runPart, runId }) =>
          !isEnding && !sfxForClipId && !(runPart === 'caption' && runId),
      )
      .filter((one) => !(isMainTrack(home) && sameShot(one, shotsOf(now), now.media)))
      // A sound beside its picture is in it again.
      .flatMap(({ title = '' }) => (title.startsWith('Audio - ') || told.includes(title) ? [] : [title])),
  )
}

/** What is called gone, and is there. */
function lying(now: EditorState, told: readonly string[]): string[] {
  const gone = told.filter((note) => note.startsWith('Nicht mehr im Film')).join()
  return all(now).flatMap(({ title }) => (gone.includes(`„${title}“`) ? [`${title} is there`] : []))
}

const lengths = (film: EditorState) =>
  shotsOf(film).map(({ title, duration }) => `${title} ${hundredths(duration)}`)
const voicesIn = (film: EditorState) => all(film).filter(({ runPart }) => runPart === 'voice').length

test.each(FILMS)('a %s is cut anew as it was asked for, each week again', async (_, from, first, cuts) => {
  const made = await carriedOut(filmOf(), { ...from, plan: [...first, ...WISHES] })
  /** In each order, with a week between them. */
  async function cutAnew(before: EditorState, way: string[][], left: string[][]) {
    const film = weekOfWork(before, way.length)
    for (const cut of left) {
      const isSilent = cut[0] === SILENT
      const { state, asked, told } = await carriedOut(film, {
        plan: isSilent ? cut : [CLEAR, ...cut],
        sources: from.sources,
        runId: `r${way.length + 2}`,
        // People have said beforehand that their title may end with the film.
        shorten: true,
      })
      const wished = cut.flatMap(
        (line) => /\[(.+)\]: Main Track.* for (\S+) s/.exec(line)?.slice(1).join(' ') ?? [],
      )
      const again = shotsOf(state).flatMap((shot) => {
        const was = sameShot(shot, shotsOf(film), film.media)
        return was ? [{ was, shot }] : []
      })
      const shape = [film, state].map(({ canvasSettings }) => canvasSettings?.aspectRatio)
      const names = told.join() + (isSilent ? 'Sprecher.wav' : '')
      expect(
        {
          shots: lengths(state),
          shape: shape[1],
          looks: again.map(({ shot }) => asMade(state, shot)),
          length: lengthOf(state),
          endings: mainOf(state).clips.filter(({ isEnding }) => isEnding).length,
          voices: voicesIn(state),
          asked: asked.filter((one) => one !== 'shorten Titel'),
          wrong: [...faults(state), ...doubled(state), ...unnamed(film, state, names), ...lying(state, told)],
        },
        [...way, cut].join('\n'),
      ).toEqual({
        shots: isSilent ? lengths(film) : wished,
        shape: cut[0] === UPRIGHT ? '9:16' : shape[0],
        looks: again.map(({ was }) => asMade(film, was)),
        length: endOf(state),
        endings: 1,
        voices: isSilent ? 0 : voicesIn(film),
        asked: [],
        wrong: [],
      })
      await cutAnew(
        state,
        [...way, cut],
        left.filter((one) => one !== cut),
      )
    }
  }
  await cutAnew(made.state, [], [...cuts, [SILENT]])
})
