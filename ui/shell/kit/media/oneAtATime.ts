import { listen } from '../events'

let playing: HTMLMediaElement | null = null
export const pausePlayer = () => playing?.pause()

/** Whoever plays something hears that alone, and only as long as its screen is there to stop it. */
export function playOneAtATime(): void {
  const watcher = new ResizeObserver(() => playing?.checkVisibility() || pausePlayer())
  const play = ({ target }: Event) => {
    const player = target as HTMLMediaElement
    if (!player.controls || player === playing) return
    pausePlayer()
    playing = player
    watcher.disconnect()
    watcher.observe(player)
  }
  listen(document, { play }, true)
}
