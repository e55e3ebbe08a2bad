import type { TextAnimator } from '@/ui/render/text'

export interface TextAnimatorPreset {
  id: string
  name: string
  description: string
  defaults: TextAnimator
}

const ACCENT = 'var(--m3-primary-container)'

/** Unless it says else, each character comes by itself, quickly at first. */
const preset = (
  id: string,
  name: string,
  description: string,
  property: TextAnimator['property'],
  [baseValue, targetValue]: [number | string, number | string],
  own?: Partial<TextAnimator>,
): TextAnimatorPreset => ({
  id,
  name,
  description,
  defaults: {
    property,
    rangeType: 'character',
    offset: 0,
    ease: 'ease-out',
    stagger: 0.04,
    baseValue,
    targetValue,
    rangeStart: 0,
    rangeEnd: 100,
    ...own,
  },
})

export const TEXT_ANIMATOR_PRESETS: readonly TextAnimatorPreset[] = [
  preset('typewriter', 'Typewriter', 'Characters appear one by one', 'opacity', [0, 100], {
    ease: 'linear',
    stagger: 0.05,
  }),
  preset('slideUp', 'Slide Up', 'Characters slide up into position', 'posY', [40, 0], { offset: 50 }),
  preset('slideDown', 'Slide Down', 'Characters drop down into position', 'posY', [-40, 0]),
  preset('scaleIn', 'Scale In', 'Characters scale from zero', 'scale', [0, 100], { stagger: 0.03 }),
  preset('fadeIn', 'Fade In', 'Characters fade in sequentially', 'opacity', [0, 100], {
    ease: 'ease-in-out',
    stagger: 0.06,
  }),
  preset('rotateIn', 'Rotate In', 'Characters rotate into place', 'rotation', [90, 0]),
  preset('blur', 'Blur Reveal', 'Characters un-blur sequentially', 'blur', [10, 0], { stagger: 0.05 }),
  preset('wave', 'Wave', 'Continuous wave motion through text', 'posY', [-15, 15], {
    ease: 'linear',
    stagger: 0.08,
    loop: true,
    waveFreq: 2,
  }),
  preset('colorWipe', 'Color Wipe', 'Color change sweeps across text', 'color', ['#ffffff', ACCENT], {
    ease: 'linear',
    stagger: 0.03,
  }),
  preset('randomFade', 'Random Fade', 'Characters appear in random order', 'opacity', [0, 100], {
    stagger: 0.05,
    randomOrder: true,
  }),
  preset('tracking', 'Tracking', 'Letter spacing animates in', 'tracking', [20, 0], {
    rangeType: 'word',
    stagger: 0,
  }),
  preset('skew', 'Skew', 'Characters skew in', 'skew', [45, 0]),
]
