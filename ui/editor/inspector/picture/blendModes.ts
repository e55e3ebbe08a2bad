import { BLEND_MODES as MODES } from '@/common/project'

/** How a clip mixes with what lies below it, as a list to choose from. */
export const BLEND_MODES = Object.entries(MODES).map(([value, { label, group }]) => ({
  value,
  label,
  group,
  groupLabel: group,
}))
