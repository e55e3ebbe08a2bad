import { loadCloud } from '@/making/generation'
import type { MadeMedium } from './keep'
import { runJob } from './run'

/** Makes a picture with more pixels of a result, by a service or on this computer; it joins the first in the media. */
export const enlarge = (toolId: string, original: MadeMedium) =>
  runJob(toolId, `${original.title} (hochskaliert)`, async (onProgress, signal) => {
    onProgress(10, 'Wird hochskaliert…')
    const picture = await (await fetch(original.url)).blob()
    const { upscaler } = await loadCloud()
    const file = new File([picture], 'picture', { type: picture.type })
    const { url } = await upscaler.upscaleImage(file, { signal })
    return { type: 'image', url, original }
  })
