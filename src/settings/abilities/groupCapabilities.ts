import { type AppCapability, AppCapabilityCatalogue } from '../../account/rights/AppCapabilityCatalogue.ts';

export interface CapabilityGroup {
  readonly area: AppCapability['area'] | 'justChanged';
  readonly rows: AppCapability[];
}

/** What has just changed comes first; an area stands where its first remaining row does. */
export function groupCapabilities(changed: readonly string[]): CapabilityGroup[] {
  const groups = new Map<CapabilityGroup['area'], AppCapability[]>([['justChanged', []]]);
  for (const row of AppCapabilityCatalogue) {
    const area = changed.includes(row.key) ? 'justChanged' : row.area;
    groups.set(area, [...(groups.get(area) ?? []), row]);
  }
  return [...groups].map(([area, rows]) => ({ area, rows })).filter(({ rows }) => rows.length > 0);
}
