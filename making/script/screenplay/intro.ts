import { isRecord, recordsIn } from '@/common/basics'
import type { Entity } from '../records'
import { callName, meantIn, namedCharacters } from '../words/characters'
import { cleanText } from '../words/values'
import { numberedBeats } from './beats'
import type { Screenplay } from './records'

interface IntroOptions {
  entities: readonly Entity[]
  /** As the outline filled it in. */
  spineValue?: unknown
  episodeNo?: unknown
}

/** Whom the viewers of a first episode get to know, and what each is after. */
export function introducedIn({ entities, spineValue, episodeNo = 1 }: IntroOptions) {
  const isFirst = (Number.isFinite(Number(episodeNo)) ? Number(episodeNo) : 1) === 1
  if (!isFirst || !isRecord(spineValue)) return []
  const people = namedCharacters(entities)
  return recordsIn(spineValue.cast).flatMap((entry) => {
    const character = meantIn(people, entry.name)
    return character ? [{ ...character, wants: cleanText(entry.wants) }] : []
  })
}

/** Whether a first episode lets its viewers know who is who. */
export function firstEpisodeIntroFaults(screenplay: Screenplay, options: IntroOptions): string[] {
  const lines = numberedBeats(screenplay, options.entities).flatMap(({ sound, beat, speaker }) =>
    sound === 'speech' ? [{ speaker, text: beat.line!.text }] : [],
  )
  if (lines.length === 0) return []
  return introducedIn(options).flatMap(({ id, name }) => {
    const firstName = callName(name).toLowerCase()
    const isCalled = lines.some(
      ({ speaker, text }) => speaker !== id && text.toLowerCase().includes(firstName),
    )
    return isCalled && firstName.length > 1
      ? []
      : [
          `Nobody says ${name}'s name aloud. In a first episode the viewer learns who is who by hearing it: have another character address ${name} by name in one of their lines.`,
        ]
  })
}
