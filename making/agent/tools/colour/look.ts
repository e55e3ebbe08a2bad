/*
 * Defines the tool that sets or removes a colour look on one clip. A run finds the clip, has
 * planLook turn the choice into actions, applies them and reports the new values out of the first
 * action. After a removal it also notes what may still colour the clip.
 */
import { byWord } from '@/common/basics'
import { changedAlone } from '@/common/editing'
import {
  COLOR_LOOKS,
  clipById,
  isWheelNeutral,
  planLook,
  simpleColorOf,
  WHEEL_ZONES,
} from '@/common/editing/effects'
import type { TimelineClip } from '@/common/project'
import type { AgentTool } from '../../types'
import { listed, type Note, withWarnings } from '../input'
import { findColorClip } from './clip'

const IDS = COLOR_LOOKS.map(({ id }) => id)
/**
 * Labels map to their ids; a byWord key equal to a label wins, being spread later.
 */
const WORDS = {
  ...Object.fromEntries(COLOR_LOOKS.map(({ id, label }) => [label, id])),
  ...byWord({ monochrom: 'schwarzweiß schwarzweiss sw bw blackwhite', kuehl: 'cool', none: 'keiner' }),
}

/** What colours a clip that has no look any more. */
function colouredStill(clip: TimelineClip): Note[] {
  const lut = simpleColorOf(clip).lut?.filename
  // A missing enabled counts as on. A liftGammaGain with every wheel neutral is left out, since it
  // shifts no colour.
  const effects = (clip.effectInstances ?? []).filter(
    ({ enabled, effectId, params }) =>
      enabled !== false &&
      // What a look leaves behind.
      (effectId !== 'liftGammaGain' || WHEEL_ZONES.some((zone) => !isWheelNeutral(zone, params[zone]))),
  )
  return [
    lut && `its LUT ${lut} still colours it — apply_lut with none takes that away`,
    effects.length > 0 &&
      `its effects stay, which may colour it too: ${listed(effects.map(({ instanceId, effectId }) => `${instanceId} (${effectId})`))} — remove_effect takes one away`,
  ]
}

export const applyLook: AgentTool = {
  name: 'apply_look',
  description: `One-click colour look on a video/image clip (Eigenschaften › Video › Styles › Looks): ${listed(COLOR_LOOKS.map(({ id, label }) => `${id} (${label})`))}, or "none" to remove the current look. Replaces the previous look's values; other colour settings stay.`,
  input: { clip_id: { type: 'string' }, look: { type: 'string', enum: [...IDS, 'none'], words: WORDS } },
  required: ['clip_id', 'look'],
  changes: true,
  // A name matching no look id leaves look undefined, so planLook gets null. The first action must
  // carry the simple colour value, as the cast is unchecked; with more than one action, farbraeder
  // is reported too. The notes need the state after apply, because clip was fetched before it.
  run(project, { clip_id: clipId, look: name }) {
    const clip = findColorClip(project, clipId)
    const look = COLOR_LOOKS.find(({ id }) => id === name)
    const actions = planLook(clip, look?.id ?? null)
    project.apply(actions)
    const value = (actions[0] as { payload: { value: ReturnType<typeof simpleColorOf> } }).payload.value
    const { color, light, effects } = value.adjust ?? {}
    return {
      clipId,
      look: look?.id ?? 'none',
      adjust: { color, light, fade: effects?.fade ?? 0 },
      ...withWarnings(look ? [] : colouredStill(clipById(changedAlone(project.state(), actions), clipId)!)),
      ...(actions.length > 1 && { farbraeder: look?.wheels ? 'set' : 'reset' }),
    }
  },
}
