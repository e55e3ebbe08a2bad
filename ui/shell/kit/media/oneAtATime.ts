import { listen } from '../events'

type Player = Pick<HTMLMediaElement, 'pause'>
let playing: Player | null = null

/** Whoever plays something hears that alone. */
export function playAlone(player: Player): void {
  if (player === playing) return
  playing?.pause()
  playing = player
}

/** Players of the page sound one at a time, and only as long as their screen is there to stop them. */
export function playOneAtATime(): void {
  const watcher = new ResizeObserver(([entry]) => {
    const player = entry!.target as HTMLMediaElement
    if (!player.checkVisibility()) player.pause()
  })
  const play = ({ target }: Event) => {
    const player = target as HTMLMediaElement
    if (!player.controls) return
    playAlone(player)
    watcher.disconnect()
    watcher.observe(player)
  }
  listen(document, { play }, true)
}
