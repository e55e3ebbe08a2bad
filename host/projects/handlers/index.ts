/*
 * Sets up the project side of the host in a single call. Two hooks go in first, then each group of
 * handlers registers its own messages; `ask` is passed on to the care handlers.
 */
import { guardFolders } from '@/host/ground'
import { connectAssetIndex } from '@/host/media'
import * as assetRegistry from '../assets/assetRegistry'
import { refuseLeftPlace } from '../shelf/leftPlace'
import { registerAssetHandlers } from './assets'
import { type Ask, registerCareHandlers } from './care'
import { registerDetailsHandlers } from './details'
import { registerFolderHandlers } from './folders'
import { registerOlderListing } from './olderListing'
import { registerOpenProjectHandlers } from './openProject'
import { registerTimelineHandlers } from './timeline'

/** Answers the pages' requests about projects, their folders, media and timelines. */
export function registerProjectHandlers(ask: Ask) {
  // Both hooks are in place before the first message is registered, so none of these handlers can
  // run ahead of them.
  guardFolders(refuseLeftPlace)
  connectAssetIndex(assetRegistry)
  registerOpenProjectHandlers()
  registerFolderHandlers()
  registerDetailsHandlers()
  registerAssetHandlers()
  registerTimelineHandlers()
  registerCareHandlers(ask)
  registerOlderListing()
}
