import { clearCache, removeUnheardSounds, tidyCache } from './clear'
import { generateFilmstrip } from './filmstrips'
import { generateThumbnail, getCachedThumbnail } from './thumbnails'
import { generateWaveform, getCachedWaveform } from './waveforms'

export const cacheManager = {
  generateThumbnail,
  getCachedThumbnail,
  generateWaveform,
  getCachedWaveform,
  generateFilmstrip,
  clearCache,
  removeUnheardSounds,
  tidyCache,
}
