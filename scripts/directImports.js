const { existsSync, readFileSync } = require("node:fs");
const { dirname, join, relative, resolve, sep } = require("node:path");

const root = resolve(__dirname, "..");

/**
 * Files that hand on what others define, so that the code imports from one place. In a bundle such a file would
 * bring all of it along wherever a single name is used.
 */
const surfaces = ["core/index.ts", "mobile/ui/controls.ts"].map((file) => join(root, file));

/** A Babel plugin: what is taken or handed on from a surface comes from the files that define the names. */
function directImports({ types }) {
  const replaced = (declaration, file) => {
    const { source, specifiers } = declaration;
    const isExport = types.isExportNamedDeclaration(declaration);
    if (!source || !(isExport || types.isImportDeclaration(declaration))) return [declaration];
    const surface = source.value.startsWith(".") && fileOf(resolve(dirname(file), source.value));
    if (!surfaces.includes(surface)) return [declaration];
    const bySource = new Map();
    for (const specifier of specifiers) {
      const taken = isExport ? specifier.local : specifier.imported;
      const name = taken?.name ?? taken?.value;
      const target = name ? definingFile(surface, name) : surface;
      bySource.set(target, [...(bySource.get(target) ?? []), specifier]);
    }
    return [...bySource].map(([target, names]) => {
      const from = types.stringLiteral(specifierOf(file, target));
      return isExport
        ? types.exportNamedDeclaration(null, names, from)
        : types.importDeclaration(names, from);
    });
  };
  return {
    name: "direct-imports",
    visitor: {
      Program: {
        // Imports of types are gone by now.
        exit(program, { filename }) {
          const { body } = program.node;
          const next = body.flatMap((statement) => replaced(statement, filename));
          if (next.every((statement, index) => statement === body[index])) return;
          program.node.body = next;
          program.scope.crawl();
        },
      },
    },
  };
}

/** Follows a name through the files that hand it on. */
function definingFile(file, name) {
  const { names, wholes } = handedOn(file);
  const named = names.get(name);
  if (named) return definingFile(named, name);
  for (const whole of wholes) {
    if (exportsName(whole, name)) return definingFile(whole, name);
  }
  return file;
}

function exportsName(file, name) {
  const { names, wholes, own } = handedOn(file);
  return names.has(name) || own.has(name) || wholes.some((whole) => exportsName(whole, name));
}

const known = new Map();

function handedOn(file) {
  let result = known.get(file);
  if (result) return result;
  const text = readFileSync(file, "utf8");
  const target = (source) => fileOf(resolve(dirname(file), source));
  const names = new Map();
  for (const [, list, source] of text.matchAll(/^export \{([^}]*)\} from "(\.[^"]+)"/gm)) {
    for (const name of list.split(",").map((part) => part.trim())) {
      // One that changes its name on the way is taken from here.
      if (/^\w+$/.test(name)) names.set(name, target(source));
    }
  }
  const wholes = [...text.matchAll(/^export \* from "(\.[^"]+)"/gm)].map(([, from]) =>
    target(from),
  );
  const own = new Set(
    [...text.matchAll(/^export (?:async )?(?:const|function|class|enum) (\w+)/gm)].map(
      ([, name]) => name,
    ),
  );
  result = { names, wholes, own };
  known.set(file, result);
  return result;
}

function fileOf(path) {
  return [`${path}.ts`, `${path}.tsx`, join(path, "index.ts")].find((file) => existsSync(file));
}

/** Without its ending: the bundler chooses the file of the platform. */
function specifierOf(from, to) {
  const path = relative(dirname(from), to)
    .split(sep)
    .join("/")
    .replace(/\.tsx?$/, "");
  return path.startsWith(".") ? path : `./${path}`;
}

/** All files that decide where an import leads: the bundler's cache must follow them. */
function surfaceFiles() {
  const files = new Set([__filename]);
  const add = (file) => {
    if (files.has(file)) return;
    files.add(file);
    const { names, wholes } = handedOn(file);
    for (const next of [...names.values(), ...wholes]) add(next);
  };
  for (const surface of surfaces) add(surface);
  return [...files];
}

module.exports = { directImports, surfaceFiles };
