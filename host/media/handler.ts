import { getVideoMetadata } from './probe'
import { detectHwDecoder, detectHwEncoder } from './proxy'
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
  async initialize() {
    const isReady = await initialize()
    if (isReady) {
      // Trying out the graphics card takes a moment; the first proxy shouldn't wait for it.
      void detectHwEncoder()
      void detectHwDecoder()
    }
    return isReady
  },
  verifyInstallation,
  getVideoMetadata,
  getAudioMetadata: getVideoMetadata,
}

export type FFmpegHandler = typeof ffmpegHandler
