import { CollapsibleSection, SidePanelBody } from '@/ui/editor/kit'
import { MarkersSection } from './MarkersSection'
import { MetadataSection } from './MetadataSection'
import { NotesSection } from './NotesSection'

export const ProjectPanel = () => (
  <SidePanelBody>
    <CollapsibleSection title="Marken" icon="bookmark">
      <MarkersSection />
    </CollapsibleSection>
    <CollapsibleSection title="Metadaten" icon="info">
      <MetadataSection />
    </CollapsibleSection>
    <CollapsibleSection title="Notizen" icon="sticky_note_2">
      <NotesSection />
    </CollapsibleSection>
  </SidePanelBody>
)
