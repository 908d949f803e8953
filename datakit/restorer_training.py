#!/usr/bin/python3
"""Trains the network that restores small print, and writes its numbers.

restorer_training.py FOLDER NUMBERS    is run by datakit, which has drawn the scans in FOLDER

Training goes on from the numbers of the network that the program has, or anew if that one has
another form. The form is that of PrintRestorer in pagescan/print_restorer.h, which tells more.
"""
import math
import re
import sys
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

import numpy
import torch
from torch.nn import functional

# As in PrintRestorer.
NEAR, SQUARE, INK_SIDE, NOTES = 3, 2, 6, 48
STEPS = (1, 1, 2, 2, 1, 1, 1)
AT_ONCE = 4
ONE_OF_INK, ONE_OF_NOTE, ONE_OF_WEIGHT = 256, 16, 64
ONE_OF_SUM = ONE_OF_NOTE * ONE_OF_WEIGHT
LARGEST_NOTE = 255

WIDTH, HEIGHT = 128, 96  # of a scan; its print is twice as large
EDGE = 16  # pixels of print near which letters are cut: nothing is learnt there
PARTS, SCANS_IN_PART = 4, 2  # of what each step learns from; a thread takes a part
TRAINING_STEPS, REPORT_EVERY = 20_000, 500
FIRST_RATE, LAST_RATE = 5e-4, 1e-5
FOR_INK = 0.15  # an uncertain stroke is drawn: a letter too thick reads better than one in pieces


def new_network():
    """Each layer begins by handing on what it gets."""
    torch.manual_seed(1)
    network = [0.4 * torch.randn(NOTES, 1, INK_SIDE, INK_SIDE), torch.zeros(NOTES)]
    for _ in STEPS:
        weights = 0.2 / NOTES**0.5 * torch.randn(NOTES, NOTES, 3, 3)
        weights[range(NOTES), range(NOTES), 1, 1] += 1
        network += [weights, torch.zeros(NOTES)]
    drawn = 4 * SQUARE**2
    return network + [0.3 / NOTES**0.5 * torch.randn(drawn, NOTES, 1, 1), torch.zeros(drawn)]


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


def read_network(path):
    network = new_network()
    numbers = torch.tensor([float(number) for number in re.findall(r"-?\d+", path.read_text())])
    if len(numbers) != sum(part.numel() for part in network):
        return network
    for part, one, _ in in_order_of_source(network):
        part.copy_(numbers[: part.numel()].view(part.shape) / one)
        numbers = numbers[part.numel() :]
    network[-1] -= FOR_INK
    return network


def write_network(network):
    network[-1] += FOR_INK
    numbers = []
    for part, one, _ in in_order_of_source(network):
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


def restore(network, ink, near):
    """How sure the network is of ink at each pixel of print; below 0 is paper."""
    first, first_bias, *layers, drawn, drawn_bias = network

    def noted(sums):
        return Rounded.apply((ONE_OF_NOTE * sums).clamp(0, LARGEST_NOTE) * near) / ONE_OF_NOTE

    def in_source(weights):
        return Rounded.apply(ONE_OF_WEIGHT * weights) / ONE_OF_WEIGHT

    notes = noted(functional.conv2d(ink, first, first_bias, SQUARE, (INK_SIDE - SQUARE) // 2))
    for step, weights, bias in zip(STEPS, layers[::2], layers[1::2]):
        notes = noted(functional.conv2d(notes, in_source(weights), bias, 1, step, step))
    drawn = functional.conv2d(notes, in_source(drawn), drawn_bias)
    return functional.pixel_shuffle(drawn, 2 * SQUARE).float()


def grown(image):
    return functional.max_pool2d(image, 3, 1, 1)


def mistakes(network, scans):
    """The loss, and the share of pixels near ink that are wrong."""
    torch.set_num_threads(1)
    pixels = torch.from_numpy(numpy.unpackbits(scans, axis=1)).float()
    ink = pixels[:, : WIDTH * HEIGHT].view(-1, 1, HEIGHT, WIDTH)
    printed = pixels[:, WIDTH * HEIGHT :].view(-1, 1, 2 * HEIGHT, 2 * WIDTH)
    near = functional.max_pool2d(ink, 2 * NEAR + SQUARE, SQUARE, NEAR)
    # A mistake changes what is read in strokes of one or two pixels, and in gaps as narrow.
    paper = 1 - printed
    thin = printed - grown(1 - grown(paper)) + paper - grown(1 - grown(printed))
    weights = (0.5 + 1.5 * grown(thin)) * functional.interpolate(near, scale_factor=2 * SQUARE)
    # Where the network isn't sure, the scan is right: strokes that are made up join letters.
    scanned = functional.interpolate(ink, scale_factor=2)
    weights *= torch.where(printed == scanned, 1.5, 1.0)
    weights[..., :EDGE] = weights[..., -EDGE:] = 0
    weights[..., :EDGE, :] = weights[..., -EDGE:, :] = 0
    with torch.autocast("cpu", dtype=torch.bfloat16):
        restored = restore(network, ink.to(memory_format=torch.channels_last), near.bfloat16())
    counted = weights > 0
    loss = functional.binary_cross_entropy_with_logits(restored, printed, weights, reduction="sum")
    wrong = ((restored > 0) != (printed > 0)) & counted
    return loss / counted.sum(), wrong.sum() / counted.sum()


def report(step, fonts, results):
    loss, wrong = numpy.mean(results, 0)
    text = f"step {step}, {fonts}: loss {loss:.4f}, {100 * wrong:.2f} % of pixels wrong"
    print(text, file=sys.stderr, flush=True)


def main():
    folder, numbers = Path(sys.argv[1]), Path(sys.argv[2])
    scans, of_other_fonts = (
        numpy.memmap(folder / name, numpy.uint8, "r").reshape(-1, 5 * WIDTH * HEIGHT // 8)
        for name in ("scans", "scans_of_other_fonts")
    )
    network = [part.requires_grad_() for part in read_network(numbers)]
    adam = torch.optim.Adam(network, betas=(0.9, 0.99))
    random = numpy.random.default_rng(1)
    torch.set_num_threads(1)  # parts are learnt from at the same time

    def learn(chosen):
        loss, wrong = mistakes(network, scans[chosen])
        return torch.autograd.grad(loss, network), (loss.item(), wrong.item())

    @torch.no_grad()
    def judge(chosen):
        return [result.item() for result in mistakes(network, chosen)]

    results = []
    with ThreadPoolExecutor(PARTS) as threads:
        for step in range(1, TRAINING_STEPS + 1):
            share = (1 + math.cos(math.pi * step / TRAINING_STEPS)) / 2
            adam.param_groups[0]["lr"] = LAST_RATE + share * (FIRST_RATE - LAST_RATE)
            chosen = random.integers(len(scans), size=(PARTS, SCANS_IN_PART))
            learnt = list(threads.map(learn, chosen))
            for part, *gradients in zip(network, *(gradients for gradients, _ in learnt)):
                part.grad = sum(gradients) / PARTS
            torch.nn.utils.clip_grad_norm_(network, 1)
            adam.step()
            with torch.no_grad():
                for part, _, largest in in_order_of_source(network):
                    part.clamp_(-largest, largest)
            results += [result for _, result in learnt]
            if step % REPORT_EVERY == 0:
                report(step, "fonts learnt from", results)
                parts = numpy.array_split(of_other_fonts, len(of_other_fonts) // 8)
                report(step, "other fonts", list(threads.map(judge, parts)))
                results = []
    write_network([part.detach() for part in network])


main()
