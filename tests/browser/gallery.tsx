/*
 * Mounts the component gallery in the page's root element, or renders nothing without one.
 */
import { createRoot } from 'react-dom/client';
import '@/platform/older-browsers.ts';
import '@/platform/other-windows.ts';
import Gallery from '@/ui/gallery/gallery.tsx';
import '@/ui/styles/index.css';

const root = document.getElementById('root');
if (root) createRoot(root).render(<Gallery />);
