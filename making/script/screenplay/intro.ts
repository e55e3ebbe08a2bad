import { isRecord, recordsIn } from '@/common/basics'
import type { Entity } from '../records'
import { callName, meantIn, namedCharacters } from '../words/characters'
import { contentWords } from '../words/sameness'
import { cleanText } from '../words/values'
import { numberedBeats } from './beats'
import type { Screenplay } from './records'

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
  const beats = numberedBeats(screenplay, entities)
  const lines = beats.flatMap(({ sound, beat, speaker }) =>
    sound === 'speech' ? [{ speaker, text: beat.line!.text }] : [],
  )
  if (lines.length === 0) return []
  return recordsIn(spineValue.cast).flatMap((entry) => {
    const character = meantIn(people, entry.name)
    if (!character) return []
    const { id, name } = character
    const faults: string[] = []
    const firstName = callName(name).toLowerCase()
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
    // It shows in what somebody asks for, refuses or does: a speech about it would be the worst way.
    const done = beats.filter(({ beat }) => beat.in_frame.includes(id)).map(({ beat }) => beat.action)
    const isSeen = [...own.map(({ text }) => text), ...done].some((text) =>
      contentWords(text).some((word) => wanted.has(word)),
    )
    if (wanted.size >= 2 && own.length > 0 && !isSeen)
      faults.push(
        `Nothing shows what ${name} is after ("${wants}"). Let ${name} ask for it, reach for it, refuse something because of it or hide it; nobody explains it.`,
      )
    return faults
  })
}
