/** Lets go of a video's decoder and file. */
export function cleanupVideoElement(video: HTMLMediaElement | null | undefined): void {
  if (!video) return
  try {
    video.pause()
    video.removeAttribute('src')
    video.load()
  } catch {
    // an element that is already gone holds nothing
  }
}
