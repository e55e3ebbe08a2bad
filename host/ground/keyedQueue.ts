/** Jobs of one key run one after the other, in the order they came; different keys don't wait. */
export function createKeyedQueue() {
  const lanes = new Map<string, { last: Promise<unknown>; size: number }>()
  return {
    enqueue<T>(key: string, run: () => T | Promise<T>): Promise<T> {
      const lane = lanes.get(key) ?? { last: Promise.resolve(), size: 0 }
      lanes.set(key, lane)
      lane.size++
      const result = lane.last.then(run)
      lane.last = result
        .catch(() => {})
        .then(() => {
          if (--lane.size === 0) lanes.delete(key)
        })
      return result
    },
    /** Jobs running or waiting, over all keys. */
    get size() {
      let size = 0
      for (const lane of lanes.values()) size += lane.size
      return size
    },
    get lanes() {
      return lanes.size
    },
  }
}
