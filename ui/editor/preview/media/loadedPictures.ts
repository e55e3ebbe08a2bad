const LONGEST_WAIT_MS = 3000

const isLoaded = (video: HTMLVideoElement) =>
  Boolean(video.error) || (!video.seeking && video.readyState >= HTMLMediaElement.HAVE_FUTURE_DATA)

/** Resolves when the monitor has the pictures around the playhead, so that playing there misses nothing. */
export async function picturesLoaded(): Promise<void> {
  const until = performance.now() + LONGEST_WAIT_MS
  // Elements are sent to a new place, and those of the next clip come, with the drawings after it.
  for (let quiet = 0; quiet < 4 && performance.now() < until; ) {
    await new Promise(requestAnimationFrame)
    const videos = document.querySelectorAll<HTMLVideoElement>('[data-preview-container] video')
    quiet = [...videos].every(isLoaded) ? quiet + 1 : 0
  }
}
