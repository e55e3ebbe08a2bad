import { deliveryTags } from '@/common/speech'
import type { Entity, NarrationLine, Scene, Storyboard } from '../records'
import { characterIdForName, namedCharacters } from '../words/characters'
import { type OutlineRow, type RowLine, rowPlace, type SceneRow } from '../words/sceneRows'
import { splitLongSentence } from '../words/sentences'
import { beatSoundKind, silentSeconds } from './beats'
import type { Screenplay, ScreenplayBeat } from './records'

const PAUSE = 300
const SCENE_PAUSE = 900

type Line = Omit<RowLine, 'pause_after_ms'>

/** The words of a beat, cut where they are too long for a breath; its sound and meaning stay with the first. */
const spokenLines = (beat: ScreenplayBeat, text: string, maxWords: number, said: Partial<Line>): Line[] =>
  splitLongSentence(text, maxWords).map((piece, index) => ({
    speaker: 'narrator',
    tone: '',
    ...said,
    text: piece,
    kind: 'speech',
    sound: 'speech',
    action: beat.action,
    in_frame: beat.in_frame,
    ...(index === 0 && beat.sfx && { sfx: beat.sfx }),
    ...(index === 0 && beat.covers && { covers: beat.covers }),
  }))

function linesOf(beat: ScreenplayBeat, entities: readonly Entity[], maxWords: number): Line[] {
  const sound = beatSoundKind(beat)
  if (sound === 'speech') {
    const { speaker, text, tone, delivery, off_screen } = beat.line!
    return spokenLines(beat, text, maxWords, {
      speaker: characterIdForName(speaker, entities) ?? 'narrator',
      tone: tone.trim(),
      delivery: deliveryTags(delivery),
      ...(off_screen && { heard_from: off_screen }),
    })
  }
  return [
    {
      speaker: null,
      text: beat.action || beat.sfx || 'a moment held',
      kind: 'beat',
      sound,
      action: beat.action,
      in_frame: beat.in_frame,
      beat_seconds: silentSeconds(beat),
      ...(sound === 'sfx' && beat.sfx && { sfx: beat.sfx }),
      ...(beat.covers && { covers: beat.covers }),
    },
  ]
}

interface RowOptions {
  rows: readonly OutlineRow[]
  entities: readonly Entity[]
  maxWords?: number
  /** Said by a narrator over the first picture. */
  prologue?: string
}

/** A screenplay as scenes that wait for their pictures. */
export const screenplayToSceneRows = (
  screenplay: Screenplay,
  { rows, entities, maxWords = 24, prologue = '' }: RowOptions,
): SceneRow[] =>
  screenplay.scenes.map((scene, index) => {
    const row = rows[Math.min(index, rows.length - 1)]
    const lines = scene.beats.flatMap((beat, at) =>
      prologue && index === 0 && at === 0
        ? spokenLines(beat, prologue, maxWords, {})
        : linesOf(beat, entities, maxWords),
    )
    return {
      title: scene.title || row?.title || `Szene ${index + 1}`,
      environment_id: scene.environment_id || rowPlace(row),
      narration: lines.map((line, at) => ({
        ...line,
        pause_after_ms: at === lines.length - 1 ? SCENE_PAUSE : PAUSE,
        emphasis: 'neutral',
      })),
    }
  })

function beatOf(line: NarrationLine, { shots }: Scene, entities: readonly Entity[]): ScreenplayBeat {
  const shot = shots.findLast(({ lineId }) => lineId === line.id)
  const shown = { in_frame: line.inFrame ?? shot?.entityIds ?? [], covers: line.covers ?? null }
  if (line.kind !== 'beat') {
    const name = namedCharacters(entities).find(({ id }) => id === line.speaker)?.name
    return {
      ...shown,
      seconds: 0,
      action: line.action || shot?.subjectAction || shot?.action || '',
      sound: 'speech',
      line: {
        speaker: name ?? line.speaker ?? '',
        text: line.text,
        tone: line.tone,
        delivery: line.delivery ?? [],
        ...(line.heardFrom && { off_screen: line.heardFrom }),
      },
      sfx: line.sfx ?? '',
    }
  }
  const sfx = line.sfx || shot?.sfx || ''
  return {
    ...shown,
    seconds: line.beatSeconds ?? 3,
    action: line.action || line.text,
    sound: line.sound || (sfx ? 'sfx' : 'silence'),
    line: null,
    sfx,
  }
}

/** A finished script as the screenplay that it came from, to be rewritten. */
export const storyboardToScreenplay = ({
  scenes,
  entities,
}: Pick<Storyboard, 'scenes' | 'entities'>): Screenplay => ({
  scenes: scenes.map((scene) => ({
    title: scene.title,
    environment_id: scene.environmentId ?? '',
    goal: '',
    beats: scene.narration.map((line) => beatOf(line, scene, entities)),
  })),
})
