/*
 * Writes the given slider values into a clip's basic colour settings with one planned action. A
 * single table drives the input fields, the group and name each value is stored under, and the
 * list in the refusal, so a new slider needs just a new row there. Values given are laid over the
 * present ones, which leaves the other sliders as they are.
 */
import { planSimpleColor, simpleColorOf } from '@/common/editing/effects'
import type { AgentTool } from '../../types'
import { signedPercentFrom } from '../fields'
import { clampToRange, listed, refuse, withWarnings } from '../input'
import { findColorClip } from './clip'

/** Each slider with the group that holds it, what it does, and its name there where that is another one. */
const SLIDERS = [
  ['temperature', 'color', 'White balance, negative = cooler/blue, positive = warmer/orange.'],
  ['tint', 'color', 'Turns all hues: people get pinker below 0, greener above.'],
  ['saturation', 'color', 'Saturation.', 'richness'],
  ['exposure', 'light', 'Brightness.'],
  ['contrast', 'light', 'Contrast.'],
  ['highlights', 'light', 'Highlights: negative brings a pale sky back.', 'highlightTones'],
  ['shadows', 'light', 'Shadows: positive lifts dark places, black stays.', 'shadowTones'],
  ['whites', 'light', 'White point.', 'whiteTones'],
  ['blacks', 'light', 'Black point.'],
  [
    'vibrance',
    'light',
    'Vibrance (Dynamik) — saturation that spares already-saturated colours.',
    'paleTones',
  ],
] as const

const RANGE = { min: -100, max: 100 }

const fields = SLIDERS.map(([name, , what]) => [
  name,
  { type: 'number', takesPercent: () => true, description: `${what} -100..100, 0 = neutral.` } as const,
])

export const setColor: AgentTool = {
  name: 'set_color',
  description:
    "Basic colour correction of a video/image clip — the same controls as the Inspector's Farbe/Helle sliders (Video › Styles). Only the values given change; each is clamped to -100..100.",
  input: { clip_id: { type: 'string' }, ...Object.fromEntries(fields) },
  required: ['clip_id'],
  changes: true,
  run(project, { clip_id: clipId, ...input }) {
    const clip = findColorClip(project, clipId)
    const notes: string[] = []
    const groups: Record<'color' | 'light', Record<string, number>> = { color: {}, light: {} }
    const set: Record<string, number> = {}
    // The fourth entry renames the value in storage only: saturation 30 lands in color.richness,
    // while the answer still says saturation 30.
    for (const [name, group, , stored = name] of SLIDERS) {
      // Just missing and null values are skipped; 0 counts as given and sets the slider back to
      // neutral.
      if (input[name] === undefined || input[name] === null) continue
      const percent = signedPercentFrom(input[name])
      if (percent !== input[name]) notes.push(`${name} ${input[name]} was read as ${percent} percent`)
      set[name] = groups[group][stored] = clampToRange(percent, name, RANGE, notes)
    }
    if (Object.keys(set).length === 0)
      refuse(`nothing to change — give any of ${listed(SLIDERS.map(([name]) => name))}`)
    const { adjust } = simpleColorOf(clip)
    // Each group is spread from the present one first. Passing the new values alone would drop the
    // sliders of that group that this call doesn't name.
    const color = { ...adjust?.color, ...groups.color }
    const light = { ...adjust?.light, ...groups.light }
    project.apply([planSimpleColor(clip, { adjust: { ...adjust, color, light } })])
    return { clipId, ...set, ...withWarnings(notes) }
  },
}
