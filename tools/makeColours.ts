/**
 * Writes both colour schemes as CSS custom properties, from the one seed colour. Run it with
 * `npm run colours` after a change here; the result is committed, so that the app computes nothing.
 */
import { writeFileSync } from 'node:fs';
import { registerHooks } from 'node:module';
import type { DynamicScheme } from '@material/material-color-utilities';

// The colour library leaves out file endings that Node asks for.
registerHooks({
  // Adds `.js` to relative imports without it, and only where the importing module's address
  // contains `color-utilities`. Everything else goes on to Node as it came.
  resolve(specifier, context, next) {
    const own = specifier.startsWith('.') && !specifier.endsWith('.js');
    return next(
      own && context.parentURL?.includes('color-utilities') ? `${specifier}.js` : specifier,
      context,
    );
  },
});
/**
 * Has to be a dynamic import: a static one would be resolved before the hook above is registered.
 * The type import at the top is gone by the time this runs, so it loads nothing.
 */
const { argbFromHex, Hct, hexFromArgb, MaterialDynamicColors, SchemeTonalSpot } = await import(
  '@material/material-color-utilities'
);

const seed = Hct.fromInt(argbFromHex('#3D7C44'));
const colours = new MaterialDynamicColors();

/** The light look stands on neutral greys instead of the seed's tinted ones. */
const lightSurfaces: Record<string, string> = {
  surface: '#ffffff',
  'surface-dim': '#dde0e4',
  'surface-bright': '#fafbfc',
  'surface-container-lowest': '#ffffff',
  'surface-container-low': '#f7f8fa',
  'surface-container': '#f1f3f5',
  'surface-container-high': '#ebedf0',
  'surface-container-highest': '#e5e8ec',
  'on-surface': '#1a1c1e',
  'on-surface-variant': '#585d63',
  outline: '#74787e',
  'outline-variant': '#dcdfe4',
};

/**
 * The keys become the names of the custom properties, with `--` before them. A key in
 * `lightSurfaces` has an effect only if it is spelled as one here.
 */
const roles = {
  primary: colours.primary(),
  'on-primary': colours.onPrimary(),
  'primary-container': colours.primaryContainer(),
  'on-primary-container': colours.onPrimaryContainer(),
  secondary: colours.secondary(),
  'on-secondary': colours.onSecondary(),
  'secondary-container': colours.secondaryContainer(),
  'on-secondary-container': colours.onSecondaryContainer(),
  tertiary: colours.tertiary(),
  'on-tertiary': colours.onTertiary(),
  'tertiary-container': colours.tertiaryContainer(),
  'on-tertiary-container': colours.onTertiaryContainer(),
  error: colours.error(),
  'on-error': colours.onError(),
  'error-container': colours.errorContainer(),
  'on-error-container': colours.onErrorContainer(),
  surface: colours.surface(),
  'surface-dim': colours.surfaceDim(),
  'surface-bright': colours.surfaceBright(),
  'surface-container-lowest': colours.surfaceContainerLowest(),
  'surface-container-low': colours.surfaceContainerLow(),
  'surface-container': colours.surfaceContainer(),
  'surface-container-high': colours.surfaceContainerHigh(),
  'surface-container-highest': colours.surfaceContainerHighest(),
  'on-surface': colours.onSurface(),
  'on-surface-variant': colours.onSurfaceVariant(),
  outline: colours.outline(),
  'outline-variant': colours.outlineVariant(),
  'inverse-surface': colours.inverseSurface(),
  'inverse-on-surface': colours.inverseOnSurface(),
  'inverse-primary': colours.inversePrimary(),
};

function properties(scheme: DynamicScheme, instead: Record<string, string>): string {
  // A fixed colour in `instead` wins over the computed one: in the light scheme `surface` gives
  // `--surface: #ffffff;`, while `primary` still comes from the seed.
  return Object.entries(roles)
    .map(([role, colour]) => `  --${role}: ${instead[role] ?? hexFromArgb(colour.getArgb(scheme))};`)
    .join('\n');
}

/**
 * Dark also stands under `:root`, so a page without `data-theme` is dark. `:root` and
 * `[data-theme="light"]` weigh the same in CSS, so the light block must come second to win on the
 * root element. The last argument, 0, is the standard contrast.
 */
const css = `/* Made by tools/makeColours.ts; change the colours there. */
:root,
[data-theme="dark"] {
  color-scheme: dark;
${properties(new SchemeTonalSpot(seed, true, 0), {})}
}

[data-theme="light"] {
  color-scheme: light;
${properties(new SchemeTonalSpot(seed, false, 0), lightSurfaces)}
}
`;

// The path starts from this module, so it doesn't matter in which folder the script is run.
writeFileSync(new URL('../src/ui/theme/colours.css', import.meta.url), css);

/** Each connected system writes on cards of one of these colours. */
const systemSeeds = ['#1E88E5', '#8E24AA', '#FB8C00', '#00ACC1', '#D81B60', '#8D6E63'];

/**
 * Makes a whole scheme from the system's own colour but takes just three roles of it, so the text
 * keeps the contrast to its ground that the scheme provides.
 */
function systemCard(selector: string, hex: string, dark: boolean): string {
  const scheme = new SchemeTonalSpot(Hct.fromInt(argbFromHex(hex)), dark, 0);
  const of = (role: keyof typeof roles) => hexFromArgb(roles[role].getArgb(scheme));
  return `${selector} {
  --system-ground: ${of('primary-container')};
  --system-edge: ${of('primary')};
  --system-text: ${of('on-primary-container')};
}
`;
}

/**
 * Six seeds in two looks make twelve rules, with indexes from 0 to 5. The dark ones name no theme
 * and hold everywhere; the light ones have one more attribute in their selector and so outweigh
 * them. The index is the place in `systemSeeds`: a new order there gives the systems other
 * colours.
 */
const cards = [true, false].flatMap((dark) =>
  systemSeeds.map((hex, index) =>
    systemCard(`${dark ? '' : '[data-theme="light"] '}[data-system-colour="${index}"]`, hex, dark),
  ),
);

writeFileSync(
  new URL('../src/conversation/bubbles/systemColours.css', import.meta.url),
  `/* Made by tools/makeColours.ts; change the colours there. */\n${cards.join('\n')}`,
);
