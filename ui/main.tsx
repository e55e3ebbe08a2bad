import { isExportPage, startExportPage } from '@/ui/export'
import './styles.css'

if (isExportPage()) void startExportPage()
else void import('@/ui/app').then(({ startApplication }) => startApplication())
