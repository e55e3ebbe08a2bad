import { listen } from '@/ui/shell/kit'

/** Videos belong into their place on the screen, never into a fullscreen of their own. */
export function installFullscreenGuard(): void {
  const onChange = () => {
    if (document.fullscreenElement instanceof HTMLVideoElement) document.exitFullscreen().catch(() => {})
  }
  const onClick = (event: MouseEvent) => {
    if (event.detail >= 2 && event.target instanceof HTMLVideoElement) event.preventDefault()
  }
  listen(document, { fullscreenchange: onChange, click: onClick }, true)
}
