/*
 * Holds a list of ready animators and applies one of them by its id. Most are built by
 * appearing(), whose properties describe the hidden state: a selector holds the units there and
 * releases them as its range travels along the text. The floating preset is written out by hand,
 * since it wiggles for the whole clip and uncovers nothing. applyTextAnimationPreset looks up an
 * entry and hands its animators to applyTextAnimators.
 */
import { applyTextAnimators } from './animator'
import type { AnimatorProperties, OffsetKeyframe, TextAnimator, TextRangeSelector } from './types'

interface TextAnimationPreset {
  id: string
  name: string
  description: string
  animators: TextAnimator[]
  /**
   * The same keyframes as in the animator, kept here too so that their last time can be read
   * without opening the animator.
   */
  offsetKeyframes?: OffsetKeyframe[]
}

/** A text that appears piece by piece, `edge` percent of it at a time, until a share of the clip has passed. */
function appearing(
  [id, name, description]: [string, string, string],
  properties: AnimatorProperties,
  { edge, until, ...selector }: TextRangeSelector & { edge: number; until: number },
  easing = 'ease-out',
): TextAnimationPreset {
  // The range starts just before the text and ends just behind it. With an edge of 15 it lies at
  // −15 to 0 at first, so even the unit at position 0 is fully hidden, and at 101 to 116 in the
  // end, where the unit at 100 is fully shown.
  const offsetKeyframes = [
    { time: 0, value: -edge },
    // Just behind the last piece, which would stay half hidden otherwise.
    { time: until, value: 101, easing },
  ]
  // The selector is spread last, so a preset can add its unit, random order or seed and could also
  // replace these defaults.
  const rangeSelector: TextRangeSelector = { start: 0, end: edge, uncovers: true, offset: 0, ...selector }
  return {
    id,
    name,
    description,
    animators: [{ id: `${id}_anim`, name, rangeSelector, properties, offsetKeyframes }],
    offsetKeyframes,
  }
}

const hidden = { opacity: 0 }

/**
 * Properties are the values at amount 1, from which each unit returns to rest: a posY of 60 starts
 * 60 pixels low and rises. A wider edge lets more units move at once, while an edge of 0 switches
 * each from hidden to shown without a transition.
 */
export const TEXT_ANIMATOR_PRESETS: readonly TextAnimationPreset[] = [
  appearing(
    ['typewriter', 'Typewriter', 'Characters appear one by one from left to right'],
    hidden,
    { edge: 0, until: 1 },
    'linear',
  ),
  appearing(
    ['waveReveal', 'Wave Reveal', 'Characters slide up in a smooth wave'],
    { posY: 60, ...hidden },
    { edge: 15, until: 0.8 },
  ),
  appearing(
    ['cascadeDrop', 'Cascade Drop', 'Characters drop in one by one with bounce'],
    { posY: -80, scaleY: 150, ...hidden },
    { edge: 10, until: 0.6 },
  ),
  appearing(
    ['scalePopIn', 'Scale Pop In', 'Each character pops in from zero scale'],
    { scaleX: 0, scaleY: 0, ...hidden },
    { edge: 12, until: 0.7 },
  ),
  appearing(
    ['rotateIn', 'Rotate In', 'Characters rotate in from random angles'],
    { rotation: 90, scaleX: 0, scaleY: 0, ...hidden },
    { edge: 15, until: 0.9 },
  ),
  appearing(
    ['blurReveal', 'Blur Reveal', 'Characters fade in from blurred state word by word'],
    { scaleX: 130, scaleY: 130, blur: 8, ...hidden },
    { edge: 20, until: 1, basedOn: 'words' },
  ),
  appearing(
    ['lineSlideUp', 'Line Slide Up', 'Lines slide up one at a time'],
    { posY: 40, ...hidden },
    { edge: 50, until: 0.5, basedOn: 'lines' },
  ),
  appearing(
    ['randomFade', 'Random Fade', 'Characters fade in at random order'],
    hidden,
    { edge: 60, until: 0.8, randomOrder: true, seed: 42 },
    'linear',
  ),
  {
    id: 'wigglyFloat',
    name: 'Wiggly Float',
    description: 'Characters float with continuous random motion (loop)',
    animators: [
      {
        id: 'wigglyFloat_anim',
        name: 'Wiggly Float',
        rangeSelector: { start: 0, end: 100, shape: 'smooth', offset: 0 },
        properties: { posY: 10 },
        wigglySelector: {
          mode: 'add',
          maxAmount: 100,
          minAmount: -100,
          frequency: 2,
          correlation: 50,
          temporal: 100,
          spatial: 50,
          seed: 0,
        },
      },
    ],
  },
  appearing(
    ['trackingExpand', 'Tracking Expand', 'Characters expand outward from tight spacing'],
    { tracking: -20, ...hidden },
    { edge: 100, until: 0.6 },
  ),
]

/** The pieces of a text under a preset of the list; null for an unknown one. */
export function applyTextAnimationPreset(text: string, presetId: string, time: number, clipDuration: number) {
  const preset = TEXT_ANIMATOR_PRESETS.find(({ id }) => id === presetId)
  // A known preset can give null as well, when the text has no pieces.
  if (!preset) return null
  // Their last keyframe also says which share of the clip they take.
  const share = preset.offsetKeyframes?.at(-1)?.time ?? 1
  return applyTextAnimators(text, preset.animators, time, share * clipDuration)
}
