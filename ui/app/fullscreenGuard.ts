/** Videos belong into their place on the screen, never into a fullscreen of their own. */
export function installFullscreenGuard(page: Document = document): () => void {
  const onChange = () => {
    if (page.fullscreenElement instanceof HTMLVideoElement) page.exitFullscreen().catch(() => {})
  }
  const onClick = (event: MouseEvent) => {
    if (event.detail >= 2 && event.target instanceof HTMLVideoElement) event.preventDefault()
  }
  page.addEventListener('fullscreenchange', onChange)
  page.addEventListener('click', onClick, true)
  return () => {
    page.removeEventListener('fullscreenchange', onChange)
    page.removeEventListener('click', onClick, true)
  }
}
