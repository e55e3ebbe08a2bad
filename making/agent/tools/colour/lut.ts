/*
 * Turns the name of a LUT into one APPLY_LUT action on a clip, or takes the present LUT away. A
 * name is tried first as the full file name of a LUT that clips already carry, then as a built-in
 * look, then as a carried file without its ending. If all three fail, the call is refused before
 * the project changes. Intensity is percent towards the model and a fraction in the clip.
 */
import { importedLuts, planSimpleColor, simpleColorOf } from '@/common/editing/effects'
import { LUT_LOOK_FILTERS, resolveLutLook } from '@/common/effects'
import { clipsOfFilm } from '@/common/project'
import type { AgentTool } from '../../types'
import { clampToRange, listed, refuse, UNCHANGED, withWarnings } from '../input'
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
    const { lut: present } = simpleColorOf(clip)
    if (NO_LUT.test(lut)) {
      if (!present) return { clipId, lut: 'none', note: UNCHANGED }
      project.apply([planSimpleColor(clip, { lut: null })])
      return { clipId, lut: 'none' }
    }
    const notes: string[] = []
    // Without a wanted intensity the present LUT's strength stays, so swapping a look that stands
    // at 0.6 gives 60; a clip without a LUT gets 100.
    const usual = Math.round((present?.intensity ?? 1) * 100)
    const intensity = clampToRange(wanted ?? usual, 'intensity', { min: 0, max: 100 }, notes)
    // An imported one is a table that some clip carries already.
    const state = project.state()
    const luts = importedLuts(clipsOfFilm(state))
    const named = (nameOf: (file: string) => string) =>
      luts.findLast(([, file]) => nameOf(file) === nameOf(lut))
    // With its ending it is meant also where a built-in one is called like it.
    const whole = named((file) => file.toLowerCase())
    const preset = whole ? undefined : resolveLutLook({ lut: { filename: lut, intensity: 1 } })?.name
    // Both sides lose their ending here, so "Dusk" finds a carried Dusk.cube, but only when no
    // built-in look took the name first. Among equal names the last one listed wins.
    const own =
      whole ?? (preset ? undefined : named((file) => file.toLowerCase().replace(/\.(cube|3dl)$/, '')))
    if (!preset && !own)
      refuse(
        `"${lut}" is neither a built-in LUT (${BUILT_IN_LUTS}) nor one that a clip of this project uses (${listed(new Set(luts.map(([, file]) => file))) || 'none'})`,
      )
    const [table = '', lutFilename = lut] = own ?? []
    const lutTable = state.lutTables[table]
    // A carried LUT goes in under the file name it was found by, not as it was typed. The table is
    // added only if the state holds one for it.
    const payload = { clipId, lutFilename, lutIntensity: intensity / 100, ...(lutTable && { lutTable }) }
    project.apply([{ type: 'APPLY_LUT', payload }])
    return { clipId, lut: lutFilename, intensity, ...(preset && { preset }), ...withWarnings(notes) }
  },
}
