import { registerAssetHandlers } from './assets'
import { registerFolderHandlers } from './folders'
import { registerOlderListing } from './olderListing'
import { registerOpenProjectHandlers } from './openProject'
import { registerTimelineHandlers } from './timeline'

/** Answers the pages' requests about projects, their folders, media and timelines. */
export function registerProjectHandlers() {
  registerOpenProjectHandlers()
  registerFolderHandlers()
  registerAssetHandlers()
  registerTimelineHandlers()
  registerOlderListing()
}
