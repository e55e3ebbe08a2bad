/*
 * Puts an export of the film into the project's export queue without rendering it. The preset and
 * the project's frame rate give the settings, which become one queue entry added by a single
 * action. The answer holds that entry, a possible remark on how the preset's shape fits the
 * canvas, and its place behind earlier entries.
 */
import { generateId } from '@/common/basics'
import { EXPORT_PRESETS, findExportPreset, presetAspectNote, presetExportSettings } from '@/common/export'
import { canvasOf, type ExportQueueEntry } from '@/common/project'
import type { AgentTool } from '../types'
import { withWarnings } from './input'

/**
 * Presets without settings are left out, as an entry is built from them. The tool's description
 * and its allowed ids both come from this list, so they can't drift apart.
 */
const PRESETS = EXPORT_PRESETS.filter(({ settings }) => settings)
const IDS = PRESETS.map(({ id }) => id)

export const exportWithPreset: AgentTool = {
  name: 'export_with_preset',
  description: `Queue an export of the whole film with a delivery preset (${PRESETS.map(({ id, description }) => `${id}: ${description}`).join('; ')}). It waits in the render queue (Zahnrad oben rechts › Render Queue), where the user starts it. A part alone only the user exports: Exportieren, top right, takes what lies between In and Out.`,
  input: { preset_id: { type: 'string', enum: IDS } },
  required: ['preset_id'],
  changes: true,
  run(project, { preset_id: presetId }) {
    const state = project.state()
    const preset = findExportPreset(presetId)
    // The codec is split off because the queue entry calls it video_codec; without one, that key
    // is left out altogether.
    const { codec, ...settings } = presetExportSettings(preset, state.fps)!
    const queued: ExportQueueEntry = {
      id: generateId('export'),
      preset_id: presetId,
      label: preset!.label,
      ...settings,
      ...(codec && { video_codec: codec }),
      source: 'agent',
    }
    project.apply([{ type: 'ADD_TO_EXPORT_QUEUE', payload: queued }])
    const { width, height } = canvasOf(state)
    // Counted in the state read before the entry was added, so the new one is not included. 0 adds
    // no text, 1 gives "1 earlier entry is" and 2 gives "2 earlier entries are".
    const ahead = state.backgroundExportQueue?.length ?? 0
    const queue =
      ahead > 0 ? `; ${ahead} earlier entr${ahead === 1 ? 'y is' : 'ies are'} ahead of it in the queue` : ''
    return {
      queued,
      ...withWarnings([presetAspectNote(preset, width, height)]),
      note: `queued, not rendered yet — the user starts it in the render queue${queue}`,
    }
  },
}
