interface TextAnimatorDefaults {
  property: string
  rangeType: 'character' | 'word'
  offset: number
  ease: string
  stagger: number
  baseValue: number | string
  targetValue: number | string
  rangeStart: number
  rangeEnd: number
  loop?: true
  waveFreq?: number
  randomOrder?: true
}

export interface TextAnimatorPreset {
  id: string
  name: string
  description: string
  defaults: TextAnimatorDefaults
}

type Row = [
  id: string,
  name: string,
  description: string,
  property: string,
  offset: number,
  ease: string,
  stagger: number,
  baseValue: number | string,
  targetValue: number | string,
  extra?: Partial<TextAnimatorDefaults>,
]

const ROWS: readonly Row[] = [
  ['typewriter', 'Typewriter', 'Characters appear one by one', 'opacity', 0, 'linear', 0.05, 0, 100],
  ['slideUp', 'Slide Up', 'Characters slide up into position', 'posY', 50, 'ease-out', 0.04, 40, 0],
  ['slideDown', 'Slide Down', 'Characters drop down into position', 'posY', 0, 'ease-out', 0.04, -40, 0],
  ['scaleIn', 'Scale In', 'Characters scale from zero', 'scale', 0, 'ease-out', 0.03, 0, 100],
  ['fadeIn', 'Fade In', 'Characters fade in sequentially', 'opacity', 0, 'ease-in-out', 0.06, 0, 100],
  ['rotateIn', 'Rotate In', 'Characters rotate into place', 'rotation', 0, 'ease-out', 0.04, 90, 0],
  ['blur', 'Blur Reveal', 'Characters un-blur sequentially', 'blur', 0, 'ease-out', 0.05, 10, 0],
  [
    'wave',
    'Wave',
    'Continuous wave motion through text',
    'posY',
    0,
    'linear',
    0.08,
    -15,
    15,
    { loop: true, waveFreq: 2 },
  ],
  [
    'colorWipe',
    'Color Wipe',
    'Color change sweeps across text',
    'color',
    0,
    'linear',
    0.03,
    '#ffffff',
    'var(--m3-primary-container)',
  ],
  [
    'randomFade',
    'Random Fade',
    'Characters appear in random order',
    'opacity',
    0,
    'ease-out',
    0.05,
    0,
    100,
    { randomOrder: true },
  ],
  [
    'tracking',
    'Tracking',
    'Letter spacing animates in',
    'tracking',
    0,
    'ease-out',
    0,
    20,
    0,
    { rangeType: 'word' },
  ],
  ['skew', 'Skew', 'Characters skew in', 'skew', 0, 'ease-out', 0.04, 45, 0],
]

export const TEXT_ANIMATOR_PRESETS: readonly TextAnimatorPreset[] = ROWS.map(
  ([id, name, description, property, offset, ease, stagger, baseValue, targetValue, extra]) => ({
    id,
    name,
    description,
    defaults: {
      property,
      rangeType: 'character',
      offset,
      ease,
      stagger,
      baseValue,
      targetValue,
      rangeStart: 0,
      rangeEnd: 100,
      ...extra,
    },
  }),
)
