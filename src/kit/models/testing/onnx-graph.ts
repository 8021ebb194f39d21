// Builds small ONNX models, so that workers can be tested without the real model files.

type Bytes = number[];
/** The sizes of a tensor. A text instead of a number names a variable size. */
type Dims = readonly (number | string)[];

interface OnnxGraph {
  /** The inputs with their sizes. All of them are 32-bit floats. */
  inputs: Record<string, Dims>;
  outputs: Record<string, Dims>;
  /** Constant tensors. They have one dimension unless `dims` says otherwise. Shapes and axes are `ints`. */
  constants?: Record<string, ({ floats: number[] } | { ints: number[] }) & { dims?: number[] }>;
  /** Operators of ONNX operator set 17, in the order in which they run. */
  nodes: [op: string, inputs: string[], outputs: string[], attributes?: Record<string, number | number[]>][];
}

const FLOAT = 1;
const INT64 = 7;

function varint(value: number): Bytes {
  const bytes: Bytes = [];
  for (let rest = BigInt.asUintN(64, BigInt(value)); bytes.length === 0 || rest > 0n; rest >>= 7n) {
    bytes.push(Number(rest & 127n) | (rest > 127n ? 128 : 0));
  }
  return bytes;
}

const whole = (field: number, value: number) => [...varint(field << 3), ...varint(value)];

function part(field: number, ...pieces: (string | Bytes)[]): Bytes {
  const bytes = pieces.flatMap((piece) => (typeof piece === 'string' ? [...Buffer.from(piece)] : piece));
  return [...varint((field << 3) | 2), ...varint(bytes.length), ...bytes];
}

function port(field: number, [name, dims]: [string, Dims]): Bytes {
  const shape = dims.map((dim) => part(1, typeof dim === 'number' ? whole(1, dim) : part(2, dim)));
  return part(field, part(1, name), part(2, part(1, whole(1, FLOAT), part(2, ...shape))));
}

/** Writes an attribute, which is a whole number or a list of them. */
function attribute([name, value]: [string, number | number[]]): Bytes {
  return Array.isArray(value)
    ? part(5, part(1, name), ...value.map((each) => whole(8, each)), whole(20, 7))
    : part(5, part(1, name), whole(3, value), whole(20, 2));
}

export function onnxGraph({ inputs, outputs, constants = {}, nodes }: OnnxGraph): Buffer {
  const steps = nodes.map(([op, from, to, attributes = {}]) =>
    part(
      1,
      ...from.map((name) => part(1, name)),
      ...to.map((name) => part(2, name)),
      part(4, op),
      ...Object.entries(attributes).map(attribute),
    ),
  );
  const tensors = Object.entries(constants).map(([name, constant]) => {
    const data =
      'ints' in constant ? BigInt64Array.from(constant.ints, BigInt) : new Float32Array(constant.floats);
    return part(
      5,
      ...(constant.dims ?? [data.length]).map((dim) => whole(1, dim)),
      whole(2, 'ints' in constant ? INT64 : FLOAT),
      part(8, name),
      part(9, [...new Uint8Array(data.buffer)]),
    );
  });
  const graph = part(
    7,
    ...steps,
    part(2, 'graph'),
    ...tensors,
    ...Object.entries(inputs).map((input) => port(11, input)),
    ...Object.entries(outputs).map((output) => port(12, output)),
  );
  return Buffer.from([...whole(1, 8), ...part(8, whole(2, 17)), ...graph]);
}
