const cards = () => [...document.querySelectorAll<HTMLElement>('[data-project]')]

/** The focus went with the deleted card: it goes on to the one beside it. */
export function focusBeside(ids: readonly string[]): void {
  const all = cards()
  const isStaying = ({ dataset }: HTMLElement) => !ids.includes(dataset.project!)
  const first = all.findIndex((card) => !isStaying(card))
  const beside = all.slice(Math.max(0, first)).find(isStaying) ?? all.slice(0, first).findLast(isStaying)
  const id = beside?.dataset.project
  // The menu gives the focus back first, and the list is drawn anew.
  setTimeout(() => {
    if (document.activeElement !== document.body) return
    const next = cards().find(({ dataset }) => dataset.project === id)
    const target =
      next?.querySelector('button') ?? document.querySelector<HTMLElement>('[title="Leeres Projekt anlegen"]')
    target?.focus()
  }, 100)
}
