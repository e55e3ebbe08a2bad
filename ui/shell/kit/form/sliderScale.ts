// The first half of the travel covers 0 to 100, the second half 100 to the maximum.

export function logSliderPosition(value: number, min: number, max: number): number {
  const half = (max - min) / 2
  if (value <= 0) return min
  if (value <= 100) return min + (value / 100) * half
  return min + half + ((value - 100) / (max - 100)) * half
}

export function logSliderValue(position: number, min: number, max: number): number {
  const half = (max - min) / 2
  if (position <= min) return 0
  if (position <= min + half) return ((position - min) / half) * 100
  return 100 + ((position - min - half) / half) * (max - 100)
}
