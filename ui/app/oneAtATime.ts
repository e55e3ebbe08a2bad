import { listen } from '@/ui/shell/kit'

/** Whoever plays something hears that alone, and only as long as its screen is there to stop it. */
export function playOneAtATime(): void {
  let playing: HTMLMediaElement | null = null
  const watcher = new ResizeObserver(() => playing?.checkVisibility() || playing?.pause())
  const play = ({ target }: Event) => {
    const player = target as HTMLMediaElement
    if (!player.controls || player === playing) return
    playing?.pause()
    playing = player
    watcher.disconnect()
    watcher.observe(player)
  }
  listen(document, { play }, true)
}
