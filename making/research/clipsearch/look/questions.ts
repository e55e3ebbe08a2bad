/*
 * Puts the prepared pictures to the vision model and gathers its judgements in looking.looks. The
 * overview asks about a whole batch, compare asks again about a chosen few, and lookClosely finds
 * the places in one candidate's pictures. Later answers are laid over earlier ones, so a candidate
 * keeps what a newer question didn't touch. The closed set marks candidates that need no close
 * look any more, and the session keeps close looks of still pictures for other slots.
 */
import { pick } from '@/common/basics'
import { unlessStopped } from '@/making/model'
import type { KeyedPicture } from '../deps/types'
import { principlesHead } from '../rank'
import { candidateAddress } from '../session'
import { listOf } from '../slot'
import type { ClipCandidate, Look } from '../types'
import { timed } from './clock'
import type { Looking } from './looking'
import { lookFields, parseCloseLook, parseLooks } from './parse'
import type { Batch } from './prepare'
import {
  CLOSE_LOOK_SCHEMA,
  closeLookPrompt,
  lookPromptMany,
  lookSchema,
  type NamedCandidate,
  tagsFor,
} from './prompts'

const failed = (what: string) => unlessStopped(null, `[webClipSearch] ${what}:`)

function note({ looks, closed }: Looking, candidate: ClipCandidate, look: Look) {
  looks.set(candidate, { ...looks.get(candidate), ...look })
  // A look that already brings places spares the close one. An empty marks list counts too, as it
  // is an answer.
  if (look.marks || look.keepBox || look.subjectBox) closed.add(candidate)
}

/**
 * A video with three frames gives three entries under one key, in the order of the candidates.
 */
const singly = (named: readonly NamedCandidate[], { pictures }: Looking) =>
  named.flatMap(({ key, candidate }) => (pictures.get(candidate) ?? []).map((url) => ({ key, url })))

/** Asks about several candidates at once; `tags` tell which picture shows whom, and without them the model does. */
async function lookAt(
  named: readonly NamedCandidate[],
  pictures: readonly KeyedPicture[],
  options: { tags?: string; sheet?: boolean },
  what: string,
  looking: Looking,
): Promise<void> {
  const { slot, deps, clock, shownBefore } = looking
  const keys = named.map(({ key }) => key)
  const plain = options.tags !== undefined
  const prompt = principlesHead(deps.principles) + lookPromptMany(slot, named, shownBefore, options)
  const asked = deps.askVision!(prompt, pictures, {
    format: lookSchema(keys, slot),
    plain,
    signal: deps.signal,
  })
  const answer = await timed(clock, 'overviews', asked).catch(failed(what))
  if (!answer) return
  // With tags in the prompt all pictures count as seen. Otherwise the answer reports which keys
  // were included, and rows for others are ignored.
  const known = plain ? keys : keys.filter((key) => answer.included.includes(key))
  const looks = parseLooks(answer.answer, known, lookFields(listOf(slot) !== null))
  for (const { key, candidate } of named) if (looks.has(key)) note(looking, candidate, looks.get(key)!)
}

export async function overview({ named, sheets }: Batch, looking: Looking): Promise<void> {
  if (named.length === 0) return
  const options = sheets ? { tags: tagsFor(sheets), sheet: true } : {}
  await lookAt(named, sheets ?? singly(named, looking), options, 'vision look', looking)
}

/** The best ones once more, side by side and in full size. */
export async function compare(candidates: readonly ClipCandidate[], looking: Looking): Promise<void> {
  // Numbered afresh, so p1 here may be another candidate than p1 in the overview; looks are stored
  // by candidate and don't mix.
  const named = candidates.map((candidate, at) => ({ key: `p${at + 1}`, candidate }))
  const pictures = singly(named, looking)
  await lookAt(named, pictures, { tags: tagsFor(pictures) }, 'vision look (the first few)', looking)
}

const PLACES = ['marks', 'graphic', 'subjectBox', 'keepBox', 'textBox', 'textWords'] as const

/** Where in a picture its subject, words and logos are. */
export async function lookClosely(candidate: ClipCandidate, looking: Looking): Promise<void> {
  const { deps, clock, looks, closed, pictures } = looking
  if (closed.has(candidate)) return
  // Marked before the first await, so that a second call meanwhile doesn't ask again. The mark
  // stays after a failure too.
  closed.add(candidate)
  const { closeLooks } = deps.session
  const address = candidateAddress(candidate)
  const isPicture = candidate.kind === 'picture'
  // Videos are left out because their frames are made for a slot, and the address alone doesn't
  // tell which were seen.
  const known = isPicture && closeLooks.get(address)
  const before = looks.get(candidate) ?? { fit: null, shows: '' }
  if (known) {
    clock.closeReused++
    looks.set(candidate, { ...before, ...known })
    return
  }
  const own = (pictures.get(candidate) ?? []).map((url) => ({ key: candidate.key, url }))
  if (own.length === 0) return
  const prompt = principlesHead(deps.principles) + closeLookPrompt(candidate, tagsFor(own))
  const asked = deps.askVision!(prompt, own, { format: CLOSE_LOOK_SCHEMA, signal: deps.signal })
  const answer = await timed(clock, 'close', asked).catch(failed('close look'))
  const look = answer && parseCloseLook(answer.answer, candidate.key)
  if (!look) return
  const places: Partial<Look> = { marks: [], graphic: false, ...pick(look, PLACES) }
  looks.set(candidate, { ...before, ...places })
  // Just the places are shared: fit and shows come from this slot's question and would be wrong
  // for another sentence.
  if (isPicture) closeLooks.set(address, places)
}
