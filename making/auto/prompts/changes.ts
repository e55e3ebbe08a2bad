import type { Shot } from '@/making/script'

type Changing = Pick<Shot, 'entityIds' | 'state'>

/** Whether somebody in a shot ends it in other clothes. */
export const isDressing = ({ entityIds, state }: Changing): boolean =>
  entityIds.some((id) => state?.end[id] && state.end[id].wears !== state.start[id]?.wears)

/** A sentence on what stays the same, without what the shot changes. */
export function staying(text: string, shot: Changing): string {
  const { start, end } = shot.state?.place ?? {}
  const dressed = isDressing(shot) ? text.replace(/ (?:clothes|clothing),/g, '') : text
  return start?.light === end?.light
    ? dressed
    : dressed.replace(/, (\w+) and light\b/g, ' and $1').replace(', lighting and', ' and')
}
