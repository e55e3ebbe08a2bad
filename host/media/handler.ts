import * as conversions from './conversions'
import { joinVideoChunks } from './encode/chunks'
import { buildCodecOutputOptions } from './encode/codecOptions'
import * as extraction from './extract'
import * as folder from './frames/folder'
import { encodeFrameSequence } from './frames/sequence'
import * as stream from './frames/stream'
import * as measurements from './measure'
import { getVideoMetadata } from './probe'
import { detectHwDecoder, detectHwEncoder } from './proxy'
import { initialize, programs, verifyInstallation } from './run/programs'
import { needsAudioConform } from './sound/conformer'
import { normalizeAudio } from './sound/loudness'

/** Every FFmpeg operation of the host. Those that run FFmpeg answer result records and never fail. */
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

  buildCodecOutputOptions,
  joinVideoChunks,
  normalizeAudio,
  needsAudioConform,

  encodeFrameSequence,
  ...folder,
  ...stream,
  ...extraction,
  ...conversions,
  ...measurements,
}
