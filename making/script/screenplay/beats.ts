import { clamp } from '@/common/basics'
import type { Entity } from '../records'
import { estimateSpeechSeconds } from '../timing'
import { characterIdForName, namedCharacters } from '../words/characters'
import { leadsWithTravelVerb } from '../words/motion'
import type { Screenplay, ScreenplayBeat } from './records'

/** What carries a beat. */
export const beatSoundKind = ({ line, sfx }: ScreenplayBeat): 'speech' | 'sfx' | 'silence' =>
  line?.text ? 'speech' : sfx ? 'sfx' : 'silence'

export const isSpoken = (beat: ScreenplayBeat): boolean => beatSoundKind(beat) === 'speech'

const SHORTEST_BEAT = 2
const LONGEST_BEAT = 6
export const USUAL_BEAT = 3
const AROUND_A_LINE = 0.3

/** A way takes its time. */
export const silentSeconds = ({ seconds, action }: ScreenplayBeat): number =>
  leadsWithTravelVerb(action, 'de') || leadsWithTravelVerb(action, 'en')
    ? LONGEST_BEAT
    : clamp(seconds ?? USUAL_BEAT, SHORTEST_BEAT, LONGEST_BEAT)

export const beatSeconds = (beat: ScreenplayBeat, { language }: { language?: string } = {}): number =>
  isSpoken(beat) ? estimateSpeechSeconds(beat.line!.text, { language }) + AROUND_A_LINE : silentSeconds(beat)

/** Beats with their numbers in the whole screenplay, as a model is asked about them. */
export function numberedBeats({ scenes }: Screenplay, entities: readonly Entity[]) {
  let n = 0
  const isBody = (id: string) => entities.some((entity) => entity.id === id && entity.kind !== 'environment')
  return scenes.flatMap(({ beats }, si) =>
    beats.map((beat, bi) => {
      const sound = beatSoundKind(beat)
      return {
        n: ++n,
        si,
        bi,
        beat,
        /** The first of its scene. */
        opener: bi === 0,
        sound,
        /** Who and what is in the picture, places left out. */
        bodies: beat.in_frame.filter(isBody),
        speaker: sound === 'speech' ? characterIdForName(beat.line!.speaker, entities) : null,
      }
    }),
  )
}

export type NumberedBeat = ReturnType<typeof numberedBeats>[number]

export const voicedCharacters = (entities: readonly Entity[]): Entity[] =>
  namedCharacters(entities).filter(({ voice }) => voice)
