/*
 * Links names heard in speech to face labels by collecting points. Every mention gives points to
 * the labels that may be meant: the speaker for an introduction, otherwise neighbouring speakers
 * and the faces in view. The points add up over the whole film before the best pairs are chosen. A
 * separate, stricter search looks for one face that introduces itself while alone in the picture.
 */
import { appearancesIn, isDuring } from '../faces'
import { type Loose, listAt, numberAt, textAt } from '../read'
import type { FaceMoment, SpeechTurn } from '../types'
import { introducedWords } from './like'
import { type NameMention, nameMentions } from './mentions'
import { NAME_STOP_WORDS } from './words'

const SOON = 6
const AFTER = 2

/** Whether a name comes so late in a statement that it ends what was said before: "Thank you, Sarah." */
function isReply({ text }: SpeechTurn, { key }: NameMention): boolean {
  const at = text.toLowerCase().indexOf(key)
  // Late means past the first fifth of the text, and at least 3 characters in: from 10 on in a
  // text of 50. A key that is not found counts as late.
  const isLate = at < 0 || at >= Math.max(3, text.length * 0.2)
  return isLate && !text.includes('?')
}

/** Finds out by what is said to whom which face a spoken name belongs to. */
export function namesForLabels(
  turns: readonly SpeechTurn[],
  moments: readonly FaceMoment[],
  labelOf: (speaker: string) => string | null | undefined,
): { byLabel: Map<string, string>; spoken: string[] } {
  const mentions = nameMentions(turns)
  const names = new Map<string, string>()
  // Keeps the longest written form for each key, so a name with its title wins over the bare name.
  for (const { key, name } of mentions) if (name.length > (names.get(key)?.length ?? 0)) names.set(key, name)

  const scores = new Map<string, { key: string; label: string; score: number }>()
  const add = (key: string, label: string | null | undefined, score: number) => {
    // Written this way round so that NaN is dropped too; it arises below when all weights are 0
    // and 0 is divided by 0.
    if (!label || !(score > 0)) return
    const id = `${key}|${label}`
    scores.set(id, { key, label, score: (scores.get(id)?.score ?? 0) + score })
  }
  const speakerLabel = (turn: SpeechTurn | undefined) => (turn?.speaker ? labelOf(turn.speaker) : null)

  for (const mention of mentions) {
    const { key, kind } = mention
    const turn = turns[mention.turn]!
    const own = speakerLabel(turn)
    if (kind === 'self') {
      add(key, own, 5)
      continue
    }
    const isOther = (other: SpeechTurn) => Boolean(speakerLabel(other)) && speakerLabel(other) !== own
    const reply = isReply(turn, mention)
    const next = turns.slice(mention.turn + 1).find(isOther)
    // Whoever answers soon was probably spoken to. In a reply the name rather points back, so the
    // next speaker gets 0.5 instead of 1.5 and the one before gets 2.
    if (next && next.start - turn.end < SOON) add(key, speakerLabel(next), reply ? 0.5 : 1.5)
    const before = turns.slice(0, mention.turn).findLast(isOther)
    if (reply && before && turn.start - before.end < SOON) add(key, speakerLabel(before), 2)

    const share = (isSeen: (moment: FaceMoment) => boolean, points: number) => {
      const seen = moments.filter((moment) => moment.id !== own && isSeen(moment))
      const total = seen.reduce((sum, moment) => sum + moment.share * moment.centre, 0)
      // The points are divided by weight: weights of 0.4 and 0.1 turn 3 points into 2.4 and 0.6.
      // The speaker's own face is left out.
      for (const moment of seen) add(key, moment.id, (points * moment.share * moment.centre) / total)
    }
    share((moment) => isDuring(moment, turn), 3)
    share(({ t }) => t > turn.end && t <= turn.end + AFTER, 1)
  }

  const byLabel = new Map<string, string>()
  const taken = new Set<string>()
  // Best pairs first, and each label and each name is given away once; a weaker claim on either is
  // skipped.
  for (const { key, label } of [...scores.values()].sort((a, b) => b.score - a.score)) {
    if (byLabel.has(label) || taken.has(key)) continue
    byLabel.set(label, names.get(key)!)
    taken.add(key)
  }
  return { byLabel, spoken: [...names.values()] }
}

/** The name that a person gives themselves while nobody else is in the picture. */
export function selfIntroducedName(analysis: Loose, face: string): string {
  const appearances = appearancesIn(analysis)
  for (const segment of listAt(analysis, 'audio.asr_segments')) {
    const [start, end] = [numberAt(segment, 'start') ?? 0, numberAt(segment, 'end') ?? 0]
    const seen = appearances.filter(({ t }) => t >= start && t < end)
    // Somebody else in view, or nobody at all, leaves it open who speaks, so the segment is passed
    // over.
    if (seen.length === 0 || seen.some(({ id }) => id !== face)) continue
    const name = introducedWords(textAt(segment, 'text'))
      .filter((word) => !NAME_STOP_WORDS.has(word.toLowerCase()))
      .join(' ')
    if (name) return name
  }
  return ''
}
