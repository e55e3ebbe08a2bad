import { isRecord, textIn } from '@/common/basics'
import { type Entity, wholeWords } from '@/making/script'
import type { AskJson } from '../transport'
import { type VoiceWish, voiceWishFrom, voiceWishIn } from './voiceWish'

/** What somebody wants who marks a sheet. */
export interface ReadNote {
  picture: {
    /** What has to be different. */
    change: string
    /** How it looks from now on; it stands in the order of every picture and clip. */
    descriptor: string
    /** They stay the person they are. */
    keepsFace?: true
  } | null
  voice: VoiceWish | null
}

const SYSTEM = `Somebody has looked at the drawing of one character, object or place of a film, and has heard the character's voice. They say what is not right. Find out what they want, whatever language they write in: "too deep" asks for a higher voice, and what they praise stays as it is.
Answer with JSON: {"picture": {"change": "…", "descriptor": "…", "face": "same|other"}, "voice": {"words": "…", "gender": "female|male", "pitch": "high|low", "age": "young|old", "pace": "fast|slow"}}.
"picture" is null unless the drawing has to change. "change" says in English what has to be different in it. "descriptor" goes word for word into the order of every picture and clip: rewrite the description in English so that the correction holds and nothing in it says otherwise any more; keep all that the correction leaves alone word for word, and add nothing. "face" is "same" where a character only gets other hair, clothes or things, and "other" where the face itself is wrong.
"voice" is null unless the voice has to change. "words" says in a few English words how it shall sound; of the others, give only those that are asked for.`

const OF_THE_VOICE = wholeWords(
  'stimme stimmen voice klingt klingen sound sounds spricht sprechen redet nuschelt lispelt versteht akzent accent'.split(
    ' ',
  ),
)
const GOES_ON = /^(?:zu|too|nicht so|etwas|viel|sie|er|es|she|he)\s/iu
const PRAISE = wholeWords(
  'gut passt okay ok schön super prima toll gefällt fine good great nice perfect'.split(' '),
)
const REFUSAL = wholeWords('nicht kein keine not no'.split(' '))

/** Where no model reads it: each part of a sentence speaks of the voice or of the picture. */
function readPlainly(note: string, { kind, descriptor }: Entity): ReadNote {
  const parts: Record<'picture' | 'voice', string[]> = { picture: [], voice: [] }
  let about: keyof typeof parts = 'picture'
  for (const part of note.split(/[,;.!]\s*|\s(?:und|aber|and|but)\s/iu).map((one) => one.trim())) {
    if (!part) continue
    if (kind === 'character' && OF_THE_VOICE.test(part) && !part.endsWith('?')) about = 'voice'
    else if (!GOES_ON.test(part)) about = 'picture'
    if (!PRAISE.test(part) || REFUSAL.test(part)) parts[about].push(part)
  }
  const change = parts.picture.join(', ')
  return {
    picture: change
      ? { change, descriptor: [descriptor, `corrected: ${change}`].filter(Boolean).join('; ') }
      : null,
    voice: parts.voice.length > 0 ? voiceWishIn(parts.voice.join(', ')) : null,
  }
}

/** Reads a note at somebody, something or a place. */
export async function readNote(entity: Entity, note: string, askJson: AskJson | null): Promise<ReadNote> {
  const { name, kind, descriptor } = entity
  const user = `${kind.toUpperCase()}: ${name}\nDESCRIPTION: ${descriptor}\nTHEY SAY: ${note}`
  const answer = (await askJson?.({ system: SYSTEM, user })) as Record<string, unknown> | null | undefined
  if (!answer || !('picture' in answer || 'voice' in answer)) return readPlainly(note, entity)
  const { picture, voice } = answer
  return {
    picture: isRecord(picture)
      ? {
          change: textIn(picture.change) || note,
          descriptor: textIn(picture.descriptor) || descriptor,
          ...(kind === 'character' && picture.face === 'same' && { keepsFace: true }),
        }
      : null,
    voice: isRecord(voice) && kind === 'character' ? voiceWishFrom(voice, note) : null,
  }
}
