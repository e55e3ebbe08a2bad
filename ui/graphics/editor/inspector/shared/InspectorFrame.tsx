import type { ReactNode } from 'react'
import { Icon, PanelHeader } from '@/ui/shell/kit'
import { type Form, FormContext } from './FormContext'

interface InspectorFrameProps {
  title: string
  subtitle: string
  icon: string
  isLayerLocked: boolean
  form: Form
  children: ReactNode
}

export function InspectorFrame({
  title,
  subtitle,
  icon,
  isLayerLocked,
  form,
  children,
}: InspectorFrameProps) {
  return (
    <FormContext value={form}>
      <PanelHeader
        icon={icon}
        title={title}
        subtitle={subtitle}
        className="border-line border-b"
        actions={
          isLayerLocked && (
            <span title="Ebene ist gesperrt" role="img" aria-label="Ebene ist gesperrt">
              <Icon name="lock" size={16} className="text-muted" />
            </span>
          )
        }
      />
      <div className="min-h-0 flex-1 overflow-y-auto px-3 pb-4">{children}</div>
    </FormContext>
  )
}
