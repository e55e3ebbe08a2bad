import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { PictureTraits } from '@/common/media'
import { expectFile, pathExists } from '@/host/ground'
import {
  colourLabels,
  copyEncoder,
  copyExtension,
  decoderArgs,
  hasItsEnd,
  isConverted,
  readTraits,
  screenPictures,
  wholePictures,
} from '../footage'
import { factsOf, probe } from '../probe'
import { type JobProgress, runJob } from '../run/job'
import { hasContent, makeFile } from '../run/makeFile'
import { soundArgs } from '../sound/microphones'
import { assetStore } from './assetStore'
import {
  buildDecoderArgs,
  buildEncoderArgs,
  buildScaleFilter,
  detectHwDecoder,
  detectHwEncoder,
  type HwDecoder,
  SOFTWARE_ENCODER,
  staysOnCard,
} from './hardware'
import { copiedPictures, type PictureRate, PREVIEW_ARGS, PROXY_PROFILES, type ProxyProfile } from './profiles'

export const PROXY_FOLDER = 'assets/proxies'

export interface ProxySource {
  projectPath: string
  assetUuid: string
  assetPath: string
  profile: string
}

export interface MadeProxy {
  success: true
  /** Relative to the project folder. */
  proxyPath: string
  alreadyExists?: true
}

/** Seconds of a file, 0 when it can't be read to its end: a cut-off MP4 has no index. */
async function durationOf(path: string): Promise<number> {
  const { format } = await probe(path).catch(() => ({ format: null }))
  return format?.isUnfinished ? 0 : Number(format?.duration) || 0
}

export async function isCompleteCopy(copyPath: string, sourcePath: string): Promise<boolean> {
  const [copy, source] = await Promise.all([durationOf(copyPath), durationOf(sourcePath)])
  const isAsLong = copy > 0 && (source <= 0 || Math.abs(copy - source) <= Math.max(1, source * 0.02))
  return isAsLong && hasItsEnd(copyPath, copy)
}

export function proxyArgs(
  source: string,
  profile: ProxyProfile,
  decoder: HwDecoder | null,
  encoder: string,
  { traits, ...rate }: { traits?: PictureTraits } & PictureRate = {},
): string[] {
  if (traits && isConverted(traits)) return convertedArgs(source, profile, traits, rate)
  const pictures = [...copiedPictures(rate), buildScaleFilter(profile, decoder, encoder)]
  return [
    ...buildDecoderArgs(decoder),
    ...['-i', source, '-map', '0:V:0', ...soundArgs(traits?.microphones)],
    ...['-vf', [...(traits ? wholePictures(traits) : []), ...pictures].join(',')],
    ...buildEncoderArgs(encoder, profile),
    // Pages play neither 10-bit nor 4:2:2 pictures smoothly.
    ...(staysOnCard(decoder, encoder) ? [] : ['-pix_fmt', 'yuv420p']),
    ...PREVIEW_ARGS,
    ...(traits ? colourLabels(traits) : []),
    ...['-c:a', 'aac', '-b:a', '128k', '-movflags', '+faststart'],
  ]
}

/** For pictures that have to become others first, which cards don't do. */
function convertedArgs(
  source: string,
  profile: ProxyProfile,
  traits: PictureTraits,
  rate: PictureRate,
): string[] {
  const filters = [
    ...wholePictures(traits),
    ...copiedPictures(rate),
    buildScaleFilter(profile, null, SOFTWARE_ENCODER),
  ]
  const sound = traits.hasAlpha ? ['-c:a', 'libopus', '-ac', '2'] : ['-c:a', 'aac', '-movflags', '+faststart']
  return [
    ...[...decoderArgs(traits), '-i', source, '-map', '0:V:0', ...soundArgs(traits.microphones)],
    ...['-vf', [...filters, ...screenPictures(traits)].join(',')],
    ...copyEncoder(traits, { quality: { h264: profile.crf, vp9: 30 }, keyEvery: 15 }),
    ...['-fpsmax', '30', ...sound, '-b:a', '128k'],
  ]
}

/** Makes the light copy of a video, or finds it whole, and enters it in the asset index. */
export async function generateProxy(
  { projectPath, assetUuid, assetPath, profile: name }: ProxySource,
  signal: AbortSignal,
  onProgress: (progress: number) => void,
): Promise<MadeProxy> {
  console.log(`[ProxyGenerator] Generating ${name} proxy for ${assetUuid}`)
  const profile = Object.hasOwn(PROXY_PROFILES, name) ? PROXY_PROFILES[name] : undefined
  if (!profile) throw new Error(`Unknown proxy profile: ${name}`)

  // A pipe would hold up all copies behind it.
  if (await pathExists(assetPath)) await expectFile(assetPath)
  const traits = await readTraits(assetPath)
  const proxyPath = `${PROXY_FOLDER}/${assetUuid}${profile.suffix}${copyExtension(traits)}`
  const path = join(projectPath, proxyPath)
  const { updateAsset } = assetStore()
  const enter = async () => {
    const { size } = await stat(path)
    const ready = { proxy_available: true, proxy_path: proxyPath, proxy_status: 'ready', proxy_size: size }
    await updateAsset(projectPath, assetUuid, ready)
  }

  if (await hasContent(path)) {
    if (await isCompleteCopy(path, assetPath)) {
      await enter()
      return { success: true, proxyPath, alreadyExists: true }
    }
    console.log('[ProxyGenerator] Proxy is incomplete, remaking it:', path)
    await updateAsset(projectPath, assetUuid, { proxy_available: false, proxy_status: 'pending' })
  }

  const [encoder, decoder] = await Promise.all([detectHwEncoder(), detectHwDecoder()])
  const { duration, fps, isVFR } = factsOf(await probe(assetPath))
  const report = ({ percent = 0 }: JobProgress) => onProgress(Math.min(99, Math.floor(percent)))
  const encode = (partial: string, decoder: HwDecoder | null, encoder: string) => {
    const args = [...proxyArgs(assetPath, profile, decoder, encoder, { traits, fps, isVFR }), partial, '-y']
    console.log('[ProxyGenerator] FFmpeg args:', args.join(' '))
    return runJob(args, { background: true, signal, durationS: duration || 60, onProgress: report })
  }
  signal.throwIfAborted()
  // Its folder would be there again.
  if (!(await pathExists(projectPath))) throw new Error(`The project is gone: ${projectPath}`)
  await makeFile(path, async (partial) => {
    try {
      await encode(partial, decoder, encoder)
    } catch (error) {
      // A card that works may still not know this source's codec.
      if (signal.aborted || (!decoder && encoder === SOFTWARE_ENCODER)) throw error
      console.warn('[ProxyGenerator] Hardware failed, encoding in software:', (error as Error).message)
      await encode(partial, null, SOFTWARE_ENCODER)
    }
  })
  onProgress(100)
  await enter()
  console.log('[ProxyGenerator] Proxy generated successfully:', path)
  return { success: true, proxyPath }
}
