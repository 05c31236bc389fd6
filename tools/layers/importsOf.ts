import { type ESTree, parseSync, Visitor } from 'vite';

export interface Import {
  /** A path, a pattern or a package's name, as written. */
  specifier: string;
  /** Where it stands in the text. */
  start: number;
}

/** All that a script or a style sheet draws into the build, and the types it names. */
export function importsOf(path: string, text: string): Import[] {
  return path.endsWith('.css') ? importsOfStyles(text) : importsOfScript(path, text);
}

function importsOfStyles(text: string): Import[] {
  const code = text.replace(/\/\*.*?\*\//gs, (comment) => ' '.repeat(comment.length));
  const references = code.matchAll(/(?:(?:@import|\bfrom)\s*["']|\burl\(\s*["']?)([^"')]+)/g);
  return [...references].map(({ 1: name = '', index }) => ({
    // In a style sheet a bare name is a neighbour before it is a package.
    specifier: /^[./]|:/.test(name) ? name : `./${name}`,
    start: index,
  }));
}

function importsOfScript(path: string, text: string): Import[] {
  const parsed = parseSync(path, text);
  const { staticImports, staticExports } = parsed.module;
  const found = [...staticImports, ...staticExports.flatMap(({ entries }) => entries)].flatMap(
    ({ moduleRequest }) =>
      moduleRequest ? [{ specifier: moduleRequest.value, start: moduleRequest.start }] : [],
  );
  // The syntax tree costs many times more than the lists above, and few files need it.
  if (!/\bimport\s*[(.]/.test(text)) return found;

  const add = (node: ESTree.Node | null | undefined, asUrl = false) => {
    const name = node && patternOf(node);
    if (name) found.push({ specifier: asUrl && !/^[./]/.test(name) ? `./${name}` : name, start: node.start });
  };
  const textOf = (node?: ESTree.Node) => node && text.slice(node.start, node.end).replace(/\s/g, '');
  new Visitor({
    ImportExpression: ({ source }) => add(source),
    TSImportType: ({ source }) => add(source),
    NewExpression({ callee, arguments: [address, base] }) {
      if (textOf(callee) === 'URL' && textOf(base) === 'import.meta.url') add(address, true);
    },
    CallExpression({ callee, arguments: [patterns] }) {
      if (textOf(callee) !== 'import.meta.glob') return;
      for (const pattern of patterns?.type === 'ArrayExpression' ? patterns.elements : [patterns])
        add(pattern);
    },
  }).visit(parsed.program);
  return found;
}

function patternOf(node: ESTree.Node): string | undefined {
  if (node.type === 'TemplateLiteral') return node.quasis.map(({ value }) => value.raw).join('*');
  return node.type === 'Literal' && typeof node.value === 'string' ? node.value : undefined;
}
