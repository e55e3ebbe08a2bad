import type { ExportTimelinePayload } from '@/common/project'
import { handleAnswering } from '@/host/handlers'
import { inTempFolder, resolveFfmpegPath, writeWhole } from '@/host/media'
import type { AppWindows } from '@/platform/shell'
import { pictureInput } from './encoding/wysiwygEncode'
import { prepareIntraProxies } from './intra/intraProxy'
import { intraCacheDir } from './intra/intraWarm'
import { codeOrElse, LONGEST_WORK_MS, ShownError, withTimeout } from './messages/failures'
import { failureInWords } from './messages/inWords'
import { jobLog } from './messages/jobLog'
import { checkOutputPath, checkSources, keepSources } from './outputs/outputPath'
import { soundForPictures } from './sound/forPictures'
import { surfaceOf } from './surface'
import { ENCODE_TIMEOUT_MS } from './windows/captureWindow'
import { mountExportWindow } from './windows/wysiwygWindow'

/** Draws the first frame of a timeline into a PNG file, as the film would show it. */
async function drawStillFrame(
  { shell }: AppWindows,
  payload: ExportTimelinePayload,
  outputPath: string,
  folder: string,
) {
  const { width, height, timeline } = surfaceOf({}, payload)
  const log = jobLog('still')
  const heard = { ...timeline, ...(await soundForPictures(timeline, folder, log)) }
  const drawable = await prepareIntraProxies(heard, {
    cacheDir: intraCacheDir(),
    ffmpeg: resolveFfmpegPath(),
    log,
  })
  const { window, within, pump, frameFormat, release } = await mountExportWindow(shell!, {
    payload: JSON.stringify(drawable.payload),
    width,
    height,
    transparent: payload.transparent,
    log,
  })
  try {
    await writeWhole(outputPath, async (dst) => {
      const input = pictureInput({ frameFormat, width, height })
      await pump.encode([
        '-y',
        ...input,
        '-i',
        'pipe:0',
        '-frames:v',
        '1',
        '-pix_fmt',
        payload.transparent ? 'rgba' : 'rgb24',
        dst,
      ])
      await within('the frame', window.evaluate('__exporter.seekToFrame(0)'))
      await within('the picture', pump.take(0, LONGEST_WORK_MS))
      await withTimeout(pump.finish(), ENCODE_TIMEOUT_MS, 'ffmpeg')
    })
  } finally {
    await release()
  }
}

export function registerStillFrameHandler(host: AppWindows) {
  handleAnswering('display:captureWindow', async () => {
    if (!host.mainWindow) throw new Error('Es ist kein Fenster offen.')
    return { success: true, data: await host.mainWindow.capture() }
  })
  handleAnswering('export:stillFrame', async (_, payload, outputPath) => {
    const path = checkOutputPath(outputPath, ['.png'])
    await checkSources(payload)
    await keepSources(path, payload)
    await inTempFolder('still', (folder) => drawStillFrame(host, payload, path, folder)).catch((cause) => {
      throw new ShownError(failureInWords(cause, path), codeOrElse(cause, 'ENCODE_FAILED'), { cause })
    })
    return { success: true }
  })
}
