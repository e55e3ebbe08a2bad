import { textIn } from '@/common/basics'
import { filmState, heldClips } from '@/common/editing'
import { clipsOfFilm, type EditorState, type TimelineClip, takeOf } from '@/common/project'
import { type RunTool, refuse } from '@/making/agent'
import type { MadeShot, Remade, rewordCaptions, swapClips } from '@/making/auto'
import type { Wish } from './wish'

interface Selector {
  clipId?: unknown
  clipNumber?: unknown
  atSeconds?: unknown
  sceneNumber?: unknown
  film?: unknown
}

const numberOf = (value: unknown) =>
  value === undefined || value === null || value === '' ? NaN : Number(value)

/** The clips that runs have made, from left to right: a cut one counts as two. */
const madeClips = ({ tracks }: Pick<EditorState, 'tracks'>, isMade: (mediaId: string) => boolean) =>
  tracks
    .flatMap(({ clips }) => clips)
    .filter((clip) => clip.type !== 'audio' && isMade(takeOf(clip) ?? ''))
    .sort((a, b) => a.start - b.start)

function findMadeClip(clips: readonly TimelineClip[], { clipId, clipNumber, atSeconds }: Selector) {
  const named = clips.find(({ id }) => id === clipId)
  if (named) return named
  const number = numberOf(clipNumber)
  if (!Number.isNaN(number)) return clips.at(number > 0 ? Math.round(number) - 1 : number || clips.length)
  const time = numberOf(atSeconds)
  return clips.find(({ start, duration }) => start <= time && time < start + duration)
}

/** "Szene 2, Bild 3" is counted within its scene, and of several films one is meant. */
function isNamed({ manifest: { storyboard }, shotId }: MadeShot, { sceneNumber, film }: Selector): boolean {
  const scene = storyboard?.scenes[numberOf(sceneNumber) - 1]
  return (
    (!film || storyboard?.title === film) &&
    (Number.isNaN(numberOf(sceneNumber)) || Boolean(scene?.shots.some(({ id }) => id === shotId)))
  )
}

interface Surroundings {
  wish: Pick<Wish, 'read' | 'reminder' | 'namedClip'>
  /** What runs have made in this project, by its medium; clips that are made again join it. */
  shots: Map<string, MadeShot>
  runRework(shot: MadeShot, note: string, needsYes: boolean, isThere: () => boolean): Promise<Remade>
  swap: typeof swapClips
  reword: typeof rewordCaptions
}

/** Longer words go on behind the place of the clip. */
const HARDLY_S = 0.3

/** Makes one clip of an automatic film again. */
export const reworkTool = ({ wish, shots, runRework, swap, reword }: Surroundings): RunTool => ({
  name: 'rework_auto_clip',
  description: [
    "Make ONE clip of the auto-generated video again, with the user's correction. Use it when the user says a",
    'generated clip looks wrong (wrong face, object, action, place, lips…) or somebody in it shall say other words, and',
    'says how it should be. Name the clip by',
    'its number on the AI video track (`clipNumber`, 1 = first), by a time on the timeline (`atSeconds`), or by its',
    "`clipId`. Put the user's correction in `note`, in their words. It takes a few minutes and replaces only that clip.",
    'After success call list_state before any further edit.',
  ].join(' '),
  input: {
    clipNumber: {
      type: 'number',
      description: "The clip's number on the AI video track, 1 = the first clip.",
    },
    atSeconds: { type: 'number', description: 'A time on the timeline inside the clip.' },
    sceneNumber: {
      type: 'number',
      description: 'Only when the user counts within a scene ("scene 2, picture 3"): clipNumber is then 3.',
    },
    film: { type: 'string', description: 'The title of its film, when the project has several.' },
    clipId: { type: 'string', description: 'The id that list_state shows, when known.' },
    note: { type: 'string', description: "What is wrong and how it should be, in the user's words." },
  },
  required: ['note'],
  reminder: wish.reminder(
    ['clip'],
    'If this asks for a generated clip to be made again, call rework_auto_clip with the correction as `note`.',
  ),
  owed: wish.namedClip,
  async run(project, input) {
    const note = textIn(input.note) || refuse('Was soll anders sein? (note fehlt)')
    const said = await wish.read()
    const isPlaced = [input.clipId, input.clipNumber, input.atSeconds].some((value) => value !== undefined)
    const meant: Selector =
      isPlaced || !said ? input : { clipNumber: said.clip, sceneNumber: said.scene, film: said.film }
    const isMade = (mediaId: string) => shots.has(mediaId)
    const now = project.state()
    // Somebody who looks into a composition may mean the film around it, or one inside.
    const places = [now, filmState(now), ...now.compositions]
    const hasId = (one: TimelineClip) => one.id === input.clipId
    const place =
      places.find((one) => madeClips(one, isMade).some(hasId)) ??
      places.find((one) => madeClips(one, isMade).length > 0) ??
      now
    const clips = madeClips(place, isMade)
    const shotOf = (one: TimelineClip) => shots.get(takeOf(one)!)!
    const named = clips.filter((one) => isNamed(shotOf(one), meant))
    const isCounted = meant.clipId === undefined && meant.atSeconds === undefined
    // Who counts clips means those of the film that was made last.
    const newest = named
      .map((one) => shotOf(one).manifest.createdAt)
      .toSorted()
      .at(-1)
    const latest = isCounted ? named.filter((one) => shotOf(one).manifest.createdAt === newest) : []
    const clip = findMadeClip(latest, meant) ?? findMadeClip(named, meant)
    if (!clip)
      return refuse(
        clips.length > 0
          ? `Diesen Clip gibt es nicht (es gibt ${clips.length} KI-Clips).`
          : 'Auf der Timeline liegt kein Clip eines Auto-Laufs.',
      )
    const mediaId = takeOf(clip)!
    const shot = shots.get(mediaId)!
    if (heldClips(place.tracks).has(clip.id))
      refuse('Dieser Clip oder seine Spur ist gesperrt. Entsperre sie, dann wird er neu gemacht.')
    const isThere = () => clipsOfFilm(project.state()).some((one) => takeOf(one) === mediaId)
    const needsYes = said?.want !== 'clip'
    const { clip: made, noise, says, more } = await runRework(shot, note, needsYes, isThere)
    shots.set(made.mediaId, shot)
    const name = `Neu: ${clip.title || shot.shotId}`
    const actions = [
      ...swap(project.state(), mediaId, made, name),
      ...(noise ? swap(project.state(), noise.was, noise.now, name, 'audio') : []),
      ...(says ? reword(project.state(), mediaId, says, shot.manifest) : []),
      ...(more?.(project.state()) ?? []),
    ]
    project.apply(actions, { by: 'assistant', label: 'KI-Clip neu gemacht' })
    if (!clipsOfFilm(project.state()).some((one) => one.mediaId === made.mediaId))
      refuse(
        `Der neue Clip ist fertig, aber der alte wurde inzwischen gesperrt oder gelöscht. Er liegt als „${name}“ bei den Medien.`,
      )
    const length = made.durationS ?? 0
    const isCutOff = says && length > clip.duration + HARDLY_S
    return {
      clip: clip.id,
      shotId: shot.shotId,
      note,
      runId: shot.manifest.runId,
      ...(says && { captions: 'Those in other languages still say the old words: correct them, too.' }),
      ...(isCutOff && {
        warning: `The new words need ${length} s, and the clip is shown for ${clip.duration} s: lengthen it, and move what follows, or tell the user.`,
      }),
    }
  },
})
