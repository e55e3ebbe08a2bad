export function applyGain(channels: readonly Float32Array[], decibels: number): void {
  const gain = 10 ** (decibels / 20)
  if (gain === 1) return
  for (const samples of channels) for (let i = 0; i < samples.length; i++) samples[i]! *= gain
}
