import { loadCloud } from '@/making/generation'
import type { MadeMedium } from './keep'
import { runJob } from './run'

/** Makes a picture with more pixels of a result, by a service or on this computer; it joins the first in the media. */
export const enlarge = (toolId: string, { url, title }: MadeMedium) =>
  runJob(toolId, `${title} (hochskaliert)`, async (onProgress, signal) => {
    onProgress(10, 'Wird hochskaliert…')
    const picture = await (await fetch(url)).blob()
    const { upscaler } = await loadCloud()
    const larger = await upscaler.upscaleImage(new File([picture], 'picture', { type: picture.type }), {
      signal,
    })
    return { type: 'image', url: larger.url }
  })
