#!/usr/bin/python3
"""Trains the network that restores small print, and writes its numbers.

restorer_training.py FOLDER NUMBERS    is run by datakit, which has drawn the scans in FOLDER

Training goes on from the numbers of the network that the program has, or anew if that one has
another form. The form is that of PrintRestorer in pagescan/print_restorer.h, which tells more.

Another network learns to read clean print before, and then reads what this one draws. Where a scan
leaves open whether a letter is an n or a u, the pixels alone would make it a bit of both.
"""
import math
import re
import sys
from concurrent.futures import ThreadPoolExecutor
from functools import partial
from pathlib import Path

import numpy
import torch
from torch.nn import functional

# As in PrintRestorer.
NEAR, SQUARE, INK_SIDE, NOTES = 3, 2, 6, 48
STEPS = (1, 1, 2, 2, 2, 1, 3, 2, 1, 1, 1, 1)
AT_ONCE = 4
ONE_OF_INK, ONE_OF_NOTE, ONE_OF_WEIGHT = 256, 16, 64
ONE_OF_SUM = ONE_OF_NOTE * ONE_OF_WEIGHT
LARGEST_NOTE = 255

READER_SIDE, READER_NOTES, READER_STEPS = 8, 64, (1, 1, 2, 1, 1)
CHARACTERS = 256  # that the reader knows; 0 where it needn't read

WIDTH, HEIGHT = 128, 96  # of a scan; its print is twice as large
SQUARES = WIDTH // SQUARE * HEIGHT // SQUARE
BYTES = SQUARES + 5 * WIDTH * HEIGHT // 8  # with the letter at each square, the ink and the print
EDGE = 16  # pixels of print near which letters are cut: nothing is learnt there
PARTS, SCANS_IN_PART = 8, 3  # of what each step learns from; a thread takes a part
LAST_STEPS, REPORT_EVERY = 1_000, 500
FOR_INK = 0.1  # an uncertain stroke is drawn: a letter too thick reads better than one in pieces
FOR_READER = 0.04  # what it says beside the pixels


def new_network(first, steps, notes, last):
    """Each layer begins by handing on what it gets."""
    torch.manual_seed(1)
    network = [2.4 / first * torch.randn(notes, 1, first, first), torch.zeros(notes)]
    for _ in steps:
        weights = 0.2 / notes**0.5 * torch.randn(notes, notes, 3, 3)
        weights[range(notes), range(notes), 1, 1] += 1
        network += [weights, torch.zeros(notes)]
    return network + [0.3 / notes**0.5 * torch.randn(last, notes, 1, 1), torch.zeros(last)]


def in_order_of_source(network):
    """Its parts as the program has them, with what stands for 1 and the largest weight that sums have
    room for."""
    ink, ink_bias, *layers, drawn, drawn_bias = network
    yield ink.permute(2, 3, 1, 0), ONE_OF_INK, 3
    yield ink_bias, ONE_OF_INK, 3
    for weights, bias in zip(layers[::2], layers[1::2]):
        by_square = weights.permute(2, 3, 1, 0).unflatten(2, (-1, AT_ONCE))
        yield by_square.transpose(3, 4), ONE_OF_WEIGHT, 1
        yield bias, ONE_OF_SUM, math.inf
    yield drawn, ONE_OF_WEIGHT, 1
    yield drawn_bias, ONE_OF_SUM, math.inf


def read_restorer(path):
    restorer = new_network(INK_SIDE, STEPS, NOTES, (2 * SQUARE) ** 2)
    numbers = torch.tensor([float(number) for number in re.findall(r"-?\d+", path.read_text())])
    if len(numbers) != sum(part.numel() for part in restorer):
        return restorer
    for part, one, _ in in_order_of_source(restorer):
        part.copy_(numbers[: part.numel()].view(part.shape) / one)
        numbers = numbers[part.numel() :]
    restorer[-1] -= FOR_INK
    return restorer


def write_restorer(restorer):
    restorer[-1] += FOR_INK
    numbers = []
    for part, one, _ in in_order_of_source(restorer):
        numbers += (one * part).round().int().flatten().tolist()
    for first in range(0, len(numbers), 20):
        print(*numbers[first : first + 20], sep=",", end=",\n")


class Rounded(torch.autograd.Function):
    """Learning goes on as if nothing were rounded."""

    @staticmethod
    def forward(_, numbers):
        return numbers.round()

    @staticmethod
    def backward(_, gradient):
        return gradient


class Noted(torch.autograd.Function):
    """Notes from their sums; of paper, all are 0. One function takes half the time of its parts."""

    @staticmethod
    def forward(context, sums, near):
        notes = sums.mul_(near).relu_()
        context.save_for_backward(notes)
        return notes.round().clamp_(max=LARGEST_NOTE)

    @staticmethod
    def backward(context, gradient):
        (notes,) = context.saved_tensors
        return torch.ops.aten.threshold_backward(gradient, notes, 0), None


def restore(restorer, ink, near):
    """How sure the network is of ink at each pixel of print; below 0 is paper."""
    first, first_bias, *layers, drawn, drawn_bias = restorer

    def in_source(weights):
        return Rounded.apply(ONE_OF_WEIGHT * weights) / ONE_OF_WEIGHT

    edge = (INK_SIDE - SQUARE) // 2
    sums = functional.conv2d(ink, ONE_OF_NOTE * first, ONE_OF_NOTE * first_bias, SQUARE, edge)
    for step, weights, bias in zip(STEPS, layers[::2], layers[1::2]):
        notes = Noted.apply(sums, near)
        sums = functional.conv2d(notes, in_source(weights), ONE_OF_NOTE * bias, 1, step, step)
    drawn = functional.conv2d(
        Noted.apply(sums, near), in_source(drawn) / ONE_OF_NOTE, drawn_bias
    )
    return functional.pixel_shuffle(drawn, 2 * SQUARE).float()


def read(reader, printed, letters):
    """How badly they are read, and the share of them that is read right."""
    first, first_bias, *layers, last, last_bias = reader
    side = 2 * SQUARE
    notes = functional.conv2d(printed, first, first_bias, side, (READER_SIDE - side) // 2).relu_()
    for step, weights, bias in zip(READER_STEPS, layers[::2], layers[1::2]):
        notes = functional.conv2d(notes, weights, bias, 1, step, step).relu_()
    known = letters > 0
    answers = functional.conv2d(notes, last, last_bias).permute(0, 2, 3, 1)[known].float()
    right = (answers.argmax(1) == letters[known]).float().mean()
    return functional.cross_entropy(answers, letters[known]), right


# --- Scans ---


def without_edges(image, edge):
    image[..., :edge] = image[..., -edge:] = 0
    image[..., :edge, :] = image[..., -edge:, :] = 0
    return image


def parts_of(scans):
    """The letters at each square, the ink, and the print."""
    letters = torch.from_numpy(scans[:, :SQUARES].astype(numpy.int64))
    # Commas are more frequent than full stops, and would be drawn in their place.
    letters[(letters == ord(",")) | (letters == ord("."))] = 0
    pixels = torch.from_numpy(numpy.unpackbits(scans[:, SQUARES:], axis=1)).bool()
    return (
        without_edges(letters.view(-1, HEIGHT // SQUARE, WIDTH // SQUARE), EDGE // (2 * SQUARE)),
        pixels[:, : WIDTH * HEIGHT].view(-1, 1, HEIGHT, WIDTH),
        pixels[:, WIDTH * HEIGHT :].view(-1, 1, 2 * HEIGHT, 2 * WIDTH),
    )


def grown(image, by=1):
    """By so many pixels each way."""
    for _ in range(by):
        for before, behind in (
            (numpy.s_[..., :-1], numpy.s_[..., 1:]),
            (numpy.s_[..., :-1, :], numpy.s_[..., 1:, :]),
        ):
            wide = image.clone()
            wide[before] |= image[behind]
            wide[behind] |= image[before]
            image = wide
    return image


def enlarged(image, times):
    return image.repeat_interleave(times, 2).repeat_interleave(times, 3)


def in_bytes(image):
    return image.bfloat16().to(memory_format=torch.channels_last)


# --- What is learnt ---


def mistakes_of_reader(reader, scans):
    """In print as it may be worn: thicker or thinner, with rough edges."""
    letters, _, printed = parts_of(scans)
    beside = printed.roll(1, 3)
    wear = torch.randint(3, (len(printed), 1, 1, 1))
    printed = torch.where(wear == 0, printed | beside, printed & (beside | (wear == 1)))
    is_edge = (printed != printed.roll(1, 3)) | (printed != printed.roll(1, 2))
    printed = printed ^ (is_edge & (torch.rand(printed.shape) < 0.1))
    with torch.autocast("cpu", dtype=torch.bfloat16):
        unread, right = read(reader, in_bytes(printed), letters)
    return unread, right


def mistakes_of_restorer(reader, restorer, scans):
    letters, ink, printed = parts_of(scans)
    near = functional.max_pool2d(grown(ink, NEAR).float(), SQUARE)
    # A mistake changes what is read in strokes of one or two pixels, and in gaps as narrow. A speck
    # far from all print joins words.
    thin = (printed & ~grown(~grown(~printed))) | (~printed & ~grown(~grown(printed)))
    weights = (0.5 + 1.5 * grown(thin)) * enlarged(near, 2 * SQUARE)
    weights *= 1 + 2.0 * ~grown(printed, 2)
    # Where the network isn't sure, the scan is right: strokes that are made up join letters.
    weights *= 1 + 0.5 * (printed == enlarged(ink, 2))
    without_edges(weights, EDGE)
    with torch.autocast("cpu", dtype=torch.bfloat16):
        restored = restore(restorer, in_bytes(ink), near.bfloat16())
        # The reader sees pixels that are black or white. Learning goes on as if they were greys.
        greys = torch.sigmoid(restored) * enlarged(near, 2 * SQUARE)
        drawn = greys + ((greys > 0.5).float() - greys).detach()
        unread, right = read(reader, in_bytes(drawn), letters)
    loss = functional.binary_cross_entropy_with_logits(
        restored, printed.float(), weights, reduction="sum"
    )
    return loss / (weights > 0).sum() + FOR_READER * unread, right


def train(name, network, mistakes, steps, first_rate, limits=None):
    """What the network is on average in its last steps, each part within its limits."""
    scans, of_other_fonts = (
        numpy.memmap(Path(sys.argv[1]) / name, numpy.uint8, "r").reshape(-1, BYTES)
        for name in ("scans", "scans_of_other_fonts")
    )
    mean = [part.clone() for part in network]
    adam = torch.optim.Adam([part.requires_grad_() for part in network], betas=(0.9, 0.99))
    random = numpy.random.default_rng(1)

    def learn(chosen):
        torch.set_num_threads(1)  # parts are learnt from at the same time
        return torch.autograd.grad(mistakes(network, scans[chosen])[0], network)

    @torch.no_grad()
    def judge(chosen):
        return [float(result) for result in mistakes(mean, chosen)]

    with ThreadPoolExecutor(PARTS) as threads:
        for step in range(1, steps + 1):
            adam.param_groups[0]["lr"] = first_rate * (1.02 + math.cos(math.pi * step / steps)) / 2
            chosen = random.integers(len(scans), size=(PARTS, SCANS_IN_PART))
            for part, *gradients in zip(network, *threads.map(learn, chosen)):
                part.grad = sum(gradients) / PARTS
            torch.nn.utils.clip_grad_norm_(network, 1)
            adam.step()
            with torch.no_grad():
                for part, of_mean, limit in zip(network, mean, limits or len(network) * [math.inf]):
                    part.clamp_(-limit, limit)
                    of_mean.lerp_(part, max(1 / LAST_STEPS, 1 / step))
            if step % REPORT_EVERY == 0:
                parts = numpy.array_split(of_other_fonts, len(of_other_fonts) // 8)
                loss, right = numpy.mean(list(threads.map(judge, parts)), 0)
                text = f"{name}, step {step}: loss {loss:.4f}, {100 * right:.2f} % of letters read"
                print(text, file=sys.stderr, flush=True)
    return mean


def main():
    reader = new_network(READER_SIDE, READER_STEPS, READER_NOTES, CHARACTERS)
    reader = train("reader", reader, mistakes_of_reader, 7_000, 2e-3)
    restorer = read_restorer(Path(sys.argv[2]))
    limits = [limit for _, _, limit in in_order_of_source(restorer)]
    mistakes = partial(mistakes_of_restorer, [part.bfloat16() for part in reader])
    write_restorer(train("restorer", restorer, mistakes, 20_000, 4e-4, limits))


main()
