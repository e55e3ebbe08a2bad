/*
 * Collects moments of a film with their surroundings, and picks the best few or the one that suits
 * a place. Frames come from the described scenes if there are any, otherwise from the shots of the
 * stages. Both readers give null for an entry without a usable time, and sceneFramesOf drops
 * these. The picking functions compare the words of the environment and the width, which may be
 * unknown.
 */
import { rounded } from '@/common/basics'
import type { Entity } from '../records'
import { shotSizeFromBoxes } from './boxes'
import { type Loose, listAt, numberAt, recordAt, textAt } from './read'
import { sizeClassOf } from './sizes'
import type { ReferenceStory, SceneFrame } from './types'

const ENVIRONMENT_CHARS = 300
const MOST_SCENES = 16

const middleOf = (raw: Loose, from: string, to: string) => {
  const [start, end] = [numberAt(raw, from), numberAt(raw, to)]
  return start === null || end === null ? null : (start + end) / 2
}

function fromScenes(analysis: Loose): (SceneFrame | null)[] {
  const answers = listAt(analysis, 'scene_answers')
  return listAt(analysis, 'scenes')
    .slice(0, MOST_SCENES)
    .map((scene, index) => {
      // A scene without an index of its own is matched to its answer by its position in the list.
      const number = numberAt(scene, 'index') ?? index
      const answer = answers.find((entry) => entry.scene_index === number) ?? {}
      const t = numberAt(answer, 't') ?? middleOf(scene, 'start', 'end')
      if (t === null) return null
      const persons = listAt(scene, 'objects').filter(({ kind }) => kind === 'person')
      // The tallest person decides the width: a height of 0.6 leaves 0.4, and a scene without
      // people gets 1.
      const tallest = Math.max(0, ...persons.map((person) => numberAt(person, 'height') ?? 0))
      return {
        t: rounded(t, 2),
        seconds: Math.max(0, (numberAt(scene, 'end') ?? 0) - (numberAt(scene, 'start') ?? 0)),
        environment: textAt(answer, 'answer.environment').slice(0, ENVIRONMENT_CHARS),
        wide: rounded(1 - Math.min(1, tallest), 2),
        people: persons.length,
      }
    })
}

const fromStages = (stages: Loose): (SceneFrame | null)[] =>
  listAt(stages, 'scene.per_shot').map((shot) => {
    const t = numberAt(shot, 'time_s') ?? middleOf(shot, 'start_s', 'end_s')
    if (t === null) return null
    const { wide, people, size, sizeFrom } = shotSizeFromBoxes(stages, shot)
    return {
      t: rounded(t, 2),
      seconds: Math.max(0, (numberAt(shot, 'end_s') ?? 0) - (numberAt(shot, 'start_s') ?? 0)),
      environment: textAt(shot, 'caption').slice(0, ENVIRONMENT_CHARS),
      ...(wide !== null && { wide }),
      ...(people !== null && { people }),
      size,
      sizeFrom,
    }
  })

/** Moments that show where a film plays. */
export function sceneFramesOf(record: Loose): SceneFrame[] {
  const analysis = recordAt(record, 'analysis')
  const frames =
    listAt(analysis, 'scenes').length > 0 ? fromScenes(analysis) : fromStages(recordAt(record, 'stages'))
  return frames.filter((frame) => frame !== null)
}

type Framed = Pick<ReferenceStory, 'sceneFrames'>

const isClose = ({ size }: SceneFrame) => sizeClassOf(size) === 'close'
const hasWide = ({ wide }: SceneFrame) => wide !== null && wide !== undefined

export function topSceneFrames({ sceneFrames }: Framed, count = 3): SceneFrame[] {
  // The lowest group comes first: known width, then unknown width, then close shots, even those
  // whose width is known.
  const groupOf = (frame: SceneFrame) => (isClose(frame) ? 2 : hasWide(frame) ? 0 : 1)
  return sceneFrames
    .filter(({ environment }) => environment)
    .sort((a, b) => groupOf(a) - groupOf(b) || (b.wide ?? 0) - (a.wide ?? 0) || b.seconds - a.seconds)
    .slice(0, count)
}

const longWords = (text: string) => new Set(text.toLowerCase().match(/\p{L}{4,}/gu) ?? [])

/** The frame whose description shares most words with a text. */
function closestFrame(
  frames: readonly SceneFrame[],
  text: string,
): { frame: SceneFrame; shared: number } | null {
  const words = longWords(text)
  const scored = frames.map((frame) => ({
    frame,
    shared: [...longWords(frame.environment)].filter((word) => words.has(word)).length,
  }))
  // Sorting keeps the order of equals, so the earliest frame wins a tie, even when no word is
  // shared at all.
  return scored.sort((a, b) => b.shared - a.shared)[0] ?? null
}

export function referenceFrameForPlace(
  story: Framed,
  { name, descriptor, anchors = [] }: Pick<Entity, 'name' | 'descriptor'> & Partial<Entity>,
): SceneFrame | null {
  // A frame of unknown width counts as open. If all are narrower than half, the best frame overall
  // is used, whatever the place is called.
  const open = story.sceneFrames.filter(({ wide }) => (wide ?? 1) >= 0.5)
  if (open.length === 0) return topSceneFrames(story, 1)[0] ?? null
  // There is at least one open frame here, so the result is never null, though it may share no
  // word with the place.
  return closestFrame(open, [name, descriptor, ...anchors].join(' '))!.frame
}

export function sceneFrameForPlaceName(
  { sceneFrames }: Framed,
  { name }: Pick<Entity, 'name'>,
): SceneFrame | null {
  // A bare name needs at least one shared word of four or more letters; otherwise there is no
  // frame.
  const found = closestFrame(sceneFrames, name)
  return found && found.shared > 0 ? found.frame : null
}
