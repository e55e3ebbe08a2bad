import { isNumber } from '@/common/basics'
import { planSimpleColor, simpleColorOf } from '@/common/editing/effects'
import { LUT_LOOK_FILTERS, resolveLutLook } from '@/common/effects'
import type { AgentTool } from '../../types'
import { clampToRange, listed, refuse, withWarnings } from '../input'
import { findColorClip } from './clip'

const NO_LUT = /^(?:none|off|keine?r?|ohne|aus)$/i
const BUILT_IN_LUTS = listed(Object.keys(LUT_LOOK_FILTERS))

export const applyLut: AgentTool = {
  name: 'apply_lut',
  description: `Colour LUT on a video/image clip (Eigenschaften › Video › Styles › LUT). Built-in: ${BUILT_IN_LUTS}; or the file name of a LUT the user imported (.cube/.3dl); "none" takes it away. intensity in percent, default 100.`,
  input: {
    clip_id: { type: 'string' },
    lut: { type: 'string' },
    intensity: { type: 'number', percentUpTo: 100, description: 'Percent 0..100.' },
  },
  required: ['clip_id', 'lut'],
  changes: true,
  run(project, { clip_id: clipId, lut: given, intensity: wanted }) {
    const clip = findColorClip(project, clipId)
    const lut: string = given.trim()
    if (NO_LUT.test(lut)) {
      project.apply([planSimpleColor(clip, { lut: null })])
      return { clipId, lut: 'none' }
    }
    const notes: string[] = []
    const present = simpleColorOf(clip).lut?.intensity
    const usual = isNumber(present) ? Math.round(present * 100) : 100
    const intensity =
      wanted === undefined || wanted === null
        ? usual
        : clampToRange(wanted, 'intensity', { min: 0, max: 100 }, notes)
    const preset = resolveLutLook({ lut: { filename: lut, intensity: 1 } })?.name
    // An imported one is a table that some clip carries already.
    const state = project.state()
    const own = preset
      ? undefined
      : state.tracks
          .flatMap(({ clips }) => clips.map((one) => simpleColorOf(one).lut))
          .find((one) => one?.filename === lut && one.table)
    if (!preset && !own)
      refuse(`"${lut}" is neither a built-in LUT (${BUILT_IN_LUTS}) nor one that a clip of this project uses`)
    const lutTable = own?.table ? state.lutTables[own.table] : undefined
    const payload = { clipId, lutFilename: lut, lutIntensity: intensity / 100, ...(lutTable && { lutTable }) }
    project.apply([{ type: 'APPLY_LUT', payload }])
    return { clipId, lut, intensity, ...(preset && { preset }), ...withWarnings(notes) }
  },
}
