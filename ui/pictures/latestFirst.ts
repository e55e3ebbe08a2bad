/** Runs a few tasks at a time, the newest request first: it is what the person looks at now. */
export function latestFirst(atOnce: number) {
  const waiting: (() => Promise<void>)[] = []
  let running = 0
  const next = () => {
    if (running >= atOnce) return
    const task = waiting.pop()
    if (!task) return
    running++
    void task().finally(() => {
      running--
      next()
    })
  }
  return <Result>(task: () => Promise<Result>): Promise<Result> =>
    new Promise((resolve, reject) => {
      waiting.push(() => task().then(resolve, reject))
      next()
    })
}
