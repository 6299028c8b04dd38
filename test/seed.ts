/**
 * Import this in a file with property tests: every run then tries the same inputs, so a failure always points at the
 * change that caused it. Set `VITE_SEED` to another number to search for new faults.
 */
import fc from 'fast-check';

fc.configureGlobal({ seed: Number(import.meta.env.VITE_SEED ?? 1) });
