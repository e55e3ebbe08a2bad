/** For work that takes a while: answers whether nothing else was wished for the same thing since. */
export function createWishes() {
  const latest = new Map<string, object>()
  return (...ids: readonly string[]) => {
    const wish = {}
    for (const id of ids) latest.set(id, wish)
    return (id = ids[0]!) => latest.get(id) === wish
  }
}
