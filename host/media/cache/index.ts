/*
 * Gathers the cache's functions in one object; `stillArgs` from the thumbnails stays out.
 */
import * as clear from './clear'
import * as filmstrips from './filmstrips'
import { generateThumbnail, getCachedThumbnail } from './thumbnails'
import * as waveforms from './waveforms'

export const cacheManager = { ...clear, ...filmstrips, ...waveforms, generateThumbnail, getCachedThumbnail }
