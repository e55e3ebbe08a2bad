/*
 * Draws the shell of the inspector panels: a header with a lock sign when needed, above a body
 * that scrolls. LayerFrame is the plain look, and InspectorFrame wraps it in the form context that
 * useForm reads.
 */
import type { ReactNode } from 'react'
import { Icon, PanelHeader } from '@/ui/shell/kit'
import { type Form, FormContext } from './FormContext'

interface LayerFrameProps {
  title: string
  subtitle: string
  icon: string
  isLayerLocked: boolean
  children: ReactNode
}

/** What all panels look like that show properties of the selected layers. */
export const LayerFrame = ({ isLayerLocked, children, ...header }: LayerFrameProps) => (
  <>
    <PanelHeader
      {...header}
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
  </>
)

/**
 * The children are made by the calling panel but rendered inside the provider, so useForm finds
 * this form in them, though not in the panel itself.
 */
export const InspectorFrame = ({ form, ...frame }: LayerFrameProps & { form: Form }) => (
  <FormContext value={form}>
    <LayerFrame {...frame} />
  </FormContext>
)
