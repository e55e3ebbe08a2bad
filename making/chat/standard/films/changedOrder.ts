import type { AutoBrief } from '@/making/auto'
import type { Reading } from '@/making/chat/reading'
import { speaksOfLook, wantsOwnLook } from '@/making/script'

const refusesReference =
  /(?<!\p{L})(?:ohne|keine|without|no)\s+(?:\p{L}+\s+){0,2}(?:vorlage|referenz|reference)|(?:vorlage|referenz)\p{L}*\s(?:\p{L}+\s){0,2}weg/iu

/** The order of a film that was stopped, with what was set in the form since, and without what a request changes. */
export function orderSince(
  ordered: AutoBrief,
  form: AutoBrief,
  prompt: string,
  wantsVoice: Reading['voice'] = null,
): AutoBrief {
  const fields = form.chosen?.fields ?? []
  const set = Object.fromEntries(fields.map((field) => [field, form[field]]))
  const isVoiceChosen = !wantsVoice && ordered.chosen?.fields.includes('voiceId')
  return {
    ...ordered,
    // The run may have found out the rhythm of another reference, or another series than was meant.
    referenceRhythm: null,
    speechSource: undefined,
    ...((refusesReference.test(prompt) || fields.includes('styleId')) && { reference: null }),
    ...(wantsVoice ? { voiceId: null, voiceProvider: null } : {}),
    ...set,
    chosen: { ...form.chosen, fields: [...fields, ...(isVoiceChosen ? (['voiceId'] as const) : [])] },
  }
}

/** What the user had chosen for that film and still wants: "Lieber gezeichnet" goes before its style. */
export const stillChosen = ({ chosen }: AutoBrief, prompt: string): (keyof AutoBrief)[] =>
  (chosen?.fields ?? []).filter(
    (field) => field !== 'styleId' || !(wantsOwnLook(prompt) ?? speaksOfLook(prompt)),
  )
