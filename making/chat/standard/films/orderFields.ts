import { clamp } from '@/common/basics'
import { VIDEO_STYLES, VIDEO_TYPES } from '@/common/generation'
import { ASPECT_RATIOS } from '@/common/geometry'
import { ratioIn } from '@/common/plan'
import { SCRIPT_LANGUAGES } from '@/common/speech'
import type { FieldSchema } from '@/making/agent'
import type { AutoBrief } from '@/making/auto'
import { musicIn } from '@/making/chat/reading'

interface OrderField<Value> {
  /** What the assistant is told of the field. */
  asked: FieldSchema
  /** What follows from another value, as in the form. */
  change?(value: NonNullable<Value>, order: Partial<AutoBrief>): Partial<AutoBrief>
}

/** A choice by its id, or by what people call it. */
const oneOf = (rows: readonly { id: string; label?: string }[], description: string): FieldSchema => ({
  type: 'string',
  enum: rows.map(({ id }) => id),
  words: Object.fromEntries(rows.map(({ id, label = id }) => [label, id])),
  description,
})
const asModelsTell = (seconds: number) => clamp(Math.round(seconds), 12, 600)

/** The fields of a film's order: those that words in the chat change for one film, and null for those that only the form sets. */
const ORDER_FIELDS: { [Name in keyof Required<AutoBrief>]: OrderField<AutoBrief[Name]> | null } = {
  targetSeconds: {
    asked: { type: 'number', description: 'Desired length in seconds (12–600).' },
    // An order for twenty minutes comes back as the longest that a model may tell.
    change(seconds, { targetSeconds }) {
      const told = asModelsTell(seconds)
      return targetSeconds && asModelsTell(targetSeconds) === told ? {} : { targetSeconds: told }
    },
  },
  styleId: {
    asked: oneOf(VIDEO_STYLES, 'Visual style.'),
    change: (styleId, { chosen }) =>
      chosen?.fields.includes('reference') ? {} : { styleId, reference: null },
  },
  ratioId: {
    asked: { ...oneOf(ASPECT_RATIOS, "Aspect ratio (usually the project's)."), words: ratioIn },
  },
  videoTypeId: { asked: oneOf(VIDEO_TYPES, 'How the video is told.') },
  language: { asked: oneOf(SCRIPT_LANGUAGES, 'Language that is spoken.') },
  voiceSource: {
    asked: {
      type: 'string',
      enum: ['auto', 'elevenlabs', 'free'],
      description: 'Who may speak; "free" = only voices that cost nothing.',
    },
  },
  subtitles: { asked: { type: 'boolean', description: 'Burn in subtitles.' } },
  cuts: { asked: { type: 'boolean', description: 'false = one seamless, frame-chained shot sequence.' } },
  musicWord: {
    asked: {
      type: 'string',
      description: 'Music in one or two English words, such as "quiet piano"; "none" = no music.',
    },
    // Models leave a field empty that nobody spoke of.
    change: (musicWord) => (musicWord ? { musicWord: musicIn(musicWord) } : {}),
  },
  styleLora: { asked: { type: 'boolean', description: 'Film look: grain and colours of a cinema film.' } },

  prompt: null,
  engineId: null,
  imageModelId: null,
  voiceId: null,
  voiceProvider: null,
  speechSource: null,
  unwantedVoices: null,
  subtitleStyle: null,
  reference: null,
  referenceRhythm: null,
  styleHint: null,
  chosen: null,
  projectFolder: null,
  seriesId: null,
  episodeNo: null,
  pipeline: null,
  crafting: null,
  mix: null,
  replaces: null,
  needsYes: null,
  reading: null,
}

const ASKED = Object.entries<OrderField<never> | null>(ORDER_FIELDS).flatMap(([name, field]) =>
  field ? [{ name, ...field }] : [],
)

/** What the assistant may change of an order. */
export const ORDER_INPUT: Record<string, FieldSchema> = Object.fromEntries(
  ASKED.map(({ name, asked }) => [
    name,
    { ...asked, description: `${asked.description} Omit to keep the user's current setting.` },
  ]),
)

/**
 * What the assistant's call changes of the order. Models also repeat what that says already: then its voice stays. What
 * the user has set or said for this film is no model's to change: it may repeat an earlier wish.
 */
export const orderChanges = (
  input: Record<string, unknown>,
  order: Partial<AutoBrief> = {},
): Partial<AutoBrief> =>
  Object.assign(
    {},
    ...ASKED.map(({ name, change }) => {
      const [value, field] = [input[name], name as keyof AutoBrief]
      const isSettled = value === order[field] || order.chosen?.fields.includes(field)
      if (value === undefined || value === null || isSettled) return {}
      return change ? change(value as never, order) : { [name]: value }
    }),
  )
