/*
 * Runs one Vite build with the settings Vite finds by itself.
 */
import { build } from 'vite';

await build();
