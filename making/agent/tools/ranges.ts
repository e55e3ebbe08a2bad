import { isNumber, thousandths } from '@/common/basics'
import { editTime, heldClips } from '@/common/editing'
import { clipEnd } from '@/common/project'
import type { AgentTool } from '../types'
import { listed, refuse } from './input'

const rangeTool = (
  name: string,
  type: 'LIFT_RANGE' | 'EXTRACT_RANGE',
  description: string,
  closesGap: boolean,
): AgentTool => ({
  name,
  description,
  input: { in_time: { type: 'number' }, out_time: { type: 'number' } },
  required: ['in_time', 'out_time'],
  changes: true,
  run(project, { in_time: from, out_time: to }) {
    if (!isNumber(from) || !isNumber(to)) refuse('in_time and out_time must be numbers (seconds)')
    if (from < 0) refuse('in_time must be >= 0')
    const state = project.state()
    const [inTime, outTime] = [editTime(state, from), editTime(state, to)]
    if (outTime <= inTime) refuse('out_time must be greater than in_time')
    const { tracks } = state
    const held = heldClips(tracks)
    const within = tracks.flatMap(({ clips }) =>
      clips.filter((clip) => clip.start < outTime && clipEnd(clip) > inTime),
    )
    const left = within.filter(({ id }) => held.has(id))
    if (left.length === within.length)
      refuse(`no clip on an unlocked track lies between ${inTime}s and ${outTime}s`)
    project.apply([{ type, payload: { inTime, outTime } }])
    return {
      in_time: inTime,
      out_time: outTime,
      ...(closesGap && {
        closed_gap: outTime - inTime,
        moved: `what lay behind ${outTime}s lies ${thousandths(outTime - inTime)}s earlier now`,
      }),
      ...(left.length > 0 && {
        note: `locked, so they stay as they are: ${listed(left.map(({ id }) => id))}`,
      }),
    }
  },
})

export const rangeTools: readonly AgentTool[] = [
  rangeTool(
    'lift_range',
    'LIFT_RANGE',
    'Remove everything between two timeline times (seconds) on all unlocked tracks; the gap stays.',
    false,
  ),
  rangeTool(
    'extract_range',
    'EXTRACT_RANGE',
    'Remove everything between two timeline times (seconds) on all unlocked tracks and close the gap. What lies behind moves forward, so of several ranges begin with the last.',
    true,
  ),
]
