/** Whether only what stood there before is written again, as some layers do in each frame. */
function isRepeated({ type, target, attributeName, attributeNamespace, oldValue }: MutationRecord): boolean {
  if (type === 'characterData') return target.nodeValue === oldValue
  if (type === 'childList') return false
  return (target as Element).getAttributeNS(attributeNamespace, attributeName!) === oldValue
}

export type Changes = ReturnType<typeof followChanges>

/** Follows what is written on the page, which costs less than reading it. */
export function followChanges(root: Element) {
  let records: MutationRecord[] = []
  const observer = new MutationObserver((more) => {
    records.push(...more)
  })
  observer.observe(root, {
    subtree: true,
    childList: true,
    attributeOldValue: true,
    characterDataOldValue: true,
  })
  return {
    /** Whether anything beside these boxes has changed since this was asked last. */
    hasChanged(boxes: Iterable<Node>): boolean {
      const beside = [...boxes]
      const all = [...records, ...observer.takeRecords()]
      records = []
      return all.some((record) => !beside.some((box) => box.contains(record.target)) && !isRepeated(record))
    },
    end: () => observer.disconnect(),
  }
}
