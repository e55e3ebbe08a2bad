/*
 * Splits a note at a sheet into what changes in the picture and what changes in the voice; either
 * can be null. readNote shows a model the filled fields of the entity and takes its answer apart
 * with looksIn and voiceWishFrom. Without a usable answer, readPlainly sorts the parts of the
 * sentence by keywords and returns the same shape.
 */
import { isRecord, textIn } from '@/common/basics'
import { type Entity, wholeWords } from '@/making/script'
import type { AskJson } from '../transport'
import { type VoiceWish, voiceWishFrom, voiceWishIn } from './voiceWish'

const TEXTS = ['descriptor', 'atFirst', 'wardrobe', 'gear', 'lighting'] as const
const LISTS = ['must', 'anchors'] as const

/** What stands in the order of every picture and clip of somebody, something or a place. */
export type Looks = Partial<Pick<Entity, (typeof TEXTS)[number] | (typeof LISTS)[number]>>

/** What somebody wants who marks a sheet. */
export interface ReadNote {
  picture: {
    /** What has to be different. */
    change: string
    /** What is said otherwise from now on. */
    looks: Looks
    /** It shows somebody or something else than is meant: nothing of it is a model for the new one. */
    isOther?: true
  } | null
  voice: VoiceWish | null
}

const SYSTEM = `Somebody has looked at the drawing of one character, object or place of a film, and has heard the character's voice. They say what is not right. Find out what they want, whatever language they write in: "too deep" asks for a higher voice, and what they praise stays as it is.
Answer with JSON: {"picture": {"change": "…", "descriptor": "…", "atFirst": "…", "wardrobe": "…", "gear": "…", "lighting": "…", "must": ["…"], "anchors": ["…"], "shows": "same|other"}, "voice": {"words": "…", "gender": "female|male", "pitch": "high|low", "age": "young|old", "pace": "fast|slow"}}.
"picture" is null unless the drawing has to change. "change" says in English what has to be different in it. The fields from "descriptor" to "anchors" are given to you as they stand, and go word for word into the order of every picture and clip: rewrite in English each one that says otherwise than the correction, keep all that this leaves alone word for word, add nothing, and write "none" where nothing is left. Leave out the fields that stay as they are. "shows" is "other" only where the drawing shows somebody or something else than is meant ("that is the brake of a car, I mean the insect"), so that nothing of it can stay; otherwise it is "same", also where a nose or a colour is wrong.
"voice" is null unless the voice has to change. "words" says in a few English words how it shall sound; of the others, give only those that are asked for.`

const OF_THE_VOICE = wholeWords(
  'stimme stimmen voice klingt klingen sound sounds spricht sprechen redet nuschelt lispelt versteht akzent accent',
)
/**
 * A part that begins like this stays with the subject of the part before: in "Stimme gut, zu hoch"
 * the second half is still about the voice.
 */
const GOES_ON = /^(?:zu|too|nicht so|etwas|viel|sie|er|es|she|he)\s/iu
const PRAISE = wholeWords('gut passt okay ok schön super prima toll gefällt fine good great nice perfect')
const REFUSAL = wholeWords('nicht kein keine not no')

/** Where no model reads it: each part of a sentence speaks of the voice or of the picture. */
function readPlainly(note: string, { kind, descriptor }: Entity): ReadNote {
  const parts: Record<'picture' | 'voice', string[]> = { picture: [], voice: [] }
  let about: keyof typeof parts = 'picture'
  for (const part of note.split(/[,;.!]\s*|\s(?:und|aber|and|but)\s/iu).map((one) => one.trim())) {
    if (!part) continue
    // "Stimmen die Farben?" holds a voice word but asks about colours. The split leaves question
    // marks in place, so this check can tell it apart.
    if (kind === 'character' && OF_THE_VOICE.test(part) && !part.endsWith('?')) about = 'voice'
    else if (!GOES_ON.test(part)) about = 'picture'
    // Praise asks for nothing, unless it is negated: "Stimme gut" is dropped, "Stimme nicht gut"
    // is kept. A dropped part has still set the subject for the next one.
    if (!PRAISE.test(part) || REFUSAL.test(part)) parts[about].push(part)
  }
  const change = parts.picture.join(', ')
  return {
    picture: change
      ? { change, looks: { descriptor: [descriptor, `corrected: ${change}`].filter(Boolean).join('; ') } }
      : null,
    voice: parts.voice.length > 0 ? voiceWishIn(parts.voice.join(', ')) : null,
  }
}

/**
 * "none" is how the model empties a field; it becomes an empty text.
 */
const said = (text: string) => (/^none\.?$/i.test(text) ? '' : text)

function looksIn(answer: Record<string, unknown>): Looks {
  const texts = TEXTS.flatMap((field) => {
    const text = textIn(answer[field])
    // An emptied field stays in the result as '' so that it overwrites the old one: gear "none"
    // gives gear ''. A descriptor is never emptied this way; "none" there leaves it out, and so
    // the old one stands.
    return text && (field !== 'descriptor' || said(text)) ? [[field, said(text)]] : []
  })
  const lists = LISTS.flatMap((field) => {
    const list = answer[field]
    const items = Array.isArray(list) ? list.map(textIn).filter(Boolean) : []
    // The length is checked before "none" is filtered out: ["none"] gives [] and clears the list,
    // whereas [] or a missing list changes nothing.
    return items.length > 0 ? [[field, items.filter(said)]] : []
  })
  return Object.fromEntries([...texts, ...lists])
}

/** Reads a note at somebody, something or a place. */
export async function readNote(entity: Entity, note: string, askJson: AskJson | null): Promise<ReadNote> {
  const { name, kind } = entity
  // Empty texts and empty lists both have length 0 and are not shown to the model.
  const looks = [...TEXTS, ...LISTS].filter((field) => entity[field]?.length)
  const fields = looks.map((field) => `${field}: ${JSON.stringify(entity[field])}`)
  const user = [`${kind.toUpperCase()}: ${name}`, ...fields, `THEY SAY: ${note}`].join('\n')
  const answer = (await askJson?.({ system: SYSTEM, user })) as Record<string, unknown> | null | undefined
  // A reply with neither key counts as no answer. One key is enough, even if its value is null,
  // which means that nothing changes on that side.
  if (!answer || !('picture' in answer || 'voice' in answer)) return readPlainly(note, entity)
  // Where the model asks for a new picture without naming the change, the user's own words stand
  // in. A voice that it gives to an object or a place is dropped.
  const { picture, voice } = answer
  return {
    picture: isRecord(picture)
      ? {
          change: textIn(picture.change) || note,
          looks: looksIn(picture),
          ...(picture.shows === 'other' && { isOther: true }),
        }
      : null,
    voice: isRecord(voice) && kind === 'character' ? voiceWishFrom(voice, note) : null,
  }
}
