import { useState } from 'react'
import { isRecord } from '@/common/basics'

/** A field's text is made only while somebody looks at it: analyses are large. */
function JsonFieldDetails({ name, value }: { name: string; value: unknown }) {
  const [isOpen, setOpen] = useState(false)
  return (
    <details onToggle={(event) => setOpen(event.currentTarget.open)}>
      <summary className="cursor-pointer py-0.5 font-mono text-xs hover:text-accent">{name}</summary>
      {isOpen && (
        <pre className="max-h-80 overflow-y-auto rounded-md bg-surface p-2 text-[11px] whitespace-pre-wrap select-text wrap-anywhere">
          {typeof value === 'string' ? value : JSON.stringify(value, null, 2)}
        </pre>
      )}
    </details>
  )
}

export function JsonDetails({ label, data }: { label: string; data: unknown }) {
  if (data === null || data === undefined) return null
  const fields = isRecord(data) ? Object.entries(data) : [[label, data] as const]
  return (
    <details className="rounded-lg border border-line px-3 py-2">
      <summary className="cursor-pointer text-[13px] font-medium">{label}</summary>
      <div className="pt-2">
        {fields.map(([name, value]) => (
          <JsonFieldDetails key={name} name={name} value={value} />
        ))}
      </div>
    </details>
  )
}
