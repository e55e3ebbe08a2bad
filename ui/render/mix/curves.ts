const POINTS_PER_SECOND = 100

/** Lets a parameter follow a function of the timeline's time, from `time` on, which is `at` on the context's clock. */
export function follow(
  parameter: AudioParam,
  valueAt: (time: number) => number,
  { time, at, duration }: { time: number; at: number; duration: number },
): void {
  const count = Math.max(2, Math.ceil(duration * POINTS_PER_SECOND) + 1)
  const values = new Float32Array(count)
  for (let i = 0; i < count; i++) values[i] = valueAt(time + (duration * i) / (count - 1))
  const first = values[0]!
  parameter.value = first
  if (values.some((value) => value !== first)) parameter.setValueCurveAtTime(values, at, duration)
}
