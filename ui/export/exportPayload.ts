import * as payload from '@/common/export'
import { pathForFile } from '@/ui/shell/bridge'

export { type ExportRange, type ExportSource, isPartOf, renderRangeOf } from '@/common/export'

/** What a film is made from; files that the user picked in this session are found too. */
export const buildExportTimelinePayload: typeof payload.buildExportTimelinePayload = (state, options) =>
  payload.buildExportTimelinePayload(state, { pathForFile, ...options })
