import { COLOR_LOOKS, planLook, simpleColorOf } from '@/common/editing/effects'
import type { AgentTool } from '../../types'
import { listed, refuse, withWarnings } from '../input'
import { findColorClip } from './clip'

const IDS = COLOR_LOOKS.map(({ id }) => id)
const WORDS = {
  ...Object.fromEntries(COLOR_LOOKS.map(({ id, label }) => [label, id])),
  ...Object.fromEntries(
    ['schwarzweiß', 'schwarzweiss', 'sw', 'bw', 'blackwhite'].map((word) => [word, 'monochrom']),
  ),
  cool: 'kuehl',
  keiner: 'none',
}

export const applyLook: AgentTool = {
  name: 'apply_look',
  description: `One-click colour look on a video/image clip (Eigenschaften › Video › Styles › Looks): ${listed(COLOR_LOOKS.map(({ id, label }) => `${id} (${label})`))}, or "none" to remove the current look. Replaces the previous look's values; other colour settings stay.`,
  input: { clip_id: { type: 'string' }, look: { type: 'string', enum: [...IDS, 'none'], words: WORDS } },
  required: ['clip_id', 'look'],
  changes: true,
  run(project, { clip_id: clipId, look: name }) {
    const clip = findColorClip(project, clipId)
    if (!name) refuse('look is required')
    const look = COLOR_LOOKS.find(({ id }) => id === name)
    const actions = planLook(clip, look?.id ?? null)
    project.apply(actions)
    const value = (actions[0] as { payload: { value: ReturnType<typeof simpleColorOf> } }).payload.value
    const { color, light, effects } = value.adjust ?? {}
    const lut = look ? undefined : simpleColorOf(clip).lut?.filename
    return {
      clipId,
      look: look?.id ?? 'none',
      adjust: { color, light, fade: effects?.fade ?? 0 },
      ...withWarnings(lut ? [`its LUT ${lut} still colours it — apply_lut with none takes that away`] : []),
      ...(actions.length > 1 && { farbraeder: look?.wheels ? 'set' : 'reset' }),
    }
  },
}
