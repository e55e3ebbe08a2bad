import { getVideoMetadata } from './probe'
import { initialize, programs, verifyInstallation } from './run/programs'

/** Every FFmpeg operation of the host. They answer result records and never fail. */
export const ffmpegHandler = {
  get initialized() {
    return programs.initialized
  },
  get ffmpegPath() {
    return programs.ffmpegPath
  },
  get ffprobePath() {
    return programs.ffprobePath
  },
  initialize,
  verifyInstallation,
  getVideoMetadata,
  getAudioMetadata: getVideoMetadata,
}

export type FFmpegHandler = typeof ffmpegHandler
