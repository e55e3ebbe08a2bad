/*
 * Describes the echo effect as plain data; `drawn` marks it GPU-accelerated and also derives the
 * name of the processor's routine, `applyEcho`, from its id.
 */
import { select, slider, still } from '../parameters'
import { effectsOf, percent } from '../shaded'

const { drawn } = effectsOf('time')

/**
 * `numEchoes` ends at 10, the same number as `earlierFrames`, so a slider that goes further needs
 * more earlier frames too.
 */
export const timeEffects = [
  drawn('echo', 'Echo', ['#0891b2', '#06b6d4'], {
    description: 'Nachlauf/Geistereffekt aus vorherigen Frames',
    tags: ['echo', 'trail', 'ghost', 'nachlauf', 'time', 'motion'],
    earlierFrames: 10,
    parameters: [
      still(slider('numEchoes', 'Echos', 3, [1, 10, 1], 'Number of echo frames')),
      percent('startIntensity', 'Start-Intensität', 100, 'First echo intensity'),
      percent('decay', 'Abklingen', 50, 'Intensity decay per echo'),
      select('operator', 'Operator', 'add', 'Compositing operator', {
        add: 'Addieren',
        maximum: 'Maximum',
        minimum: 'Minimum',
        screen: 'Negativ multipliz.',
      }),
    ],
  }),
]
