import { isRecord } from '@/common/basics'
import type { Entity } from '../records'
import { namedCharacters } from '../words/characters'
import { contentWords } from '../words/sameness'
import { wordsOf } from '../words/sentences'
import { cleanText } from '../words/values'
import { numberedBeats } from './beats'
import type { Screenplay } from './records'

const keyOf = (text: string) => text.trim().toLowerCase()

interface IntroOptions {
  entities: readonly Entity[]
  /** As the outline filled it in. */
  spineValue?: unknown
  episodeNo?: unknown
}

/** Whether a first episode lets its viewers know who is who, and what they want. */
export function firstEpisodeIntroFaults(
  screenplay: Screenplay,
  { entities, spineValue, episodeNo = 1 }: IntroOptions,
): string[] {
  const isFirst = (Number.isFinite(Number(episodeNo)) ? Number(episodeNo) : 1) === 1
  if (!isFirst || !isRecord(spineValue)) return []
  const people = namedCharacters(entities)
  const lines = numberedBeats(screenplay, entities).flatMap(({ sound, beat, speaker }) =>
    sound === 'speech' ? [{ speaker, text: beat.line!.text }] : [],
  )
  if (lines.length === 0) return []
  return (Array.isArray(spineValue.cast) ? spineValue.cast : []).filter(isRecord).flatMap((entry) => {
    const written = cleanText(entry.name)
    const character = people.find(({ id, name }) => keyOf(name) === keyOf(written) || id === written)
    if (!character) return []
    const { id, name } = character
    const faults: string[] = []
    const firstName = keyOf(wordsOf(name)[0]!)
    const isCalled = lines.some(
      ({ speaker, text }) => speaker !== id && text.toLowerCase().includes(firstName),
    )
    if (!isCalled || firstName.length === 1)
      faults.push(
        `Nobody says ${name}'s name aloud. In a first episode the viewer learns who is who by hearing it: have another character address ${name} by name in one of their lines.`,
      )
    const wants = cleanText(entry.wants)
    const wanted = new Set(contentWords(wants))
    const own = lines.filter(({ speaker }) => speaker === id)
    const saysIt = ({ text }: { text: string }) =>
      new Set(contentWords(text).filter((word) => wanted.has(word))).size >= 2
    if (wanted.size >= 2 && own.length > 0 && !own.some(saysIt))
      faults.push(
        `${name} never says what they want ("${wants}"). Give ${name} one line that says it in their own words — the thing they are here for, and why.`,
      )
    return faults
  })
}
