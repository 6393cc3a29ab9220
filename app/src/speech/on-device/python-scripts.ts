/**
 * NAME     python-scripts: the sources of the training, conversion and dataset scripts
 * PURPOSE  They are written out beside their configuration for each run, so a run's folder shows exactly what ran.
 * SCOPE    FINE_TUNE_SCRIPT, CONVERT_SCRIPT and PREPARE_SCRIPT. Each takes the path of a JSON file as its argument.
 */
const READ_CONFIG = `import json
import os
import sys

with open(sys.argv[1], encoding="utf-8") as file:
    config = json.load(file)


def write_json(path, value):
    with open(path, "w", encoding="utf-8") as file:
        json.dump(value, file)

`;

/**
 * READ_CONFIG is spliced in after the docstring and supplies `config` and `write_json`. Padding in
 * the labels becomes -100, which the loss ignores. When every row begins with the start token,
 * that column is dropped, because the model shifts the labels and adds the token itself: `[start,
 * a, end]` becomes `[a, end]`, and without this the token would be doubled. The processor is saved
 * beside the merged weights, since CONVERT_SCRIPT loads both from one folder. `result.json` comes
 * last, so a failed run does not write it. A dollar sign before a brace would be interpolated by
 * TypeScript.
 */
export const FINE_TUNE_SCRIPT = `"""Trains a LoRA adapter on the samples and merges it into the base model."""
${READ_CONFIG}
try:
    import torch
    from datasets import Audio, Dataset
    from peft import LoraConfig, get_peft_model
    from transformers import (
        Seq2SeqTrainer,
        Seq2SeqTrainingArguments,
        WhisperForConditionalGeneration,
        WhisperProcessor,
    )
except ImportError as error:
    print(f"Missing: {error}", file=sys.stderr)
    print("Install: pip install transformers peft datasets torch accelerate soundfile", file=sys.stderr)
    sys.exit(1)

samples = config["samples"]
print(f"Loading {config['base_model']} ({len(samples)} samples)...")
processor = WhisperProcessor.from_pretrained(config["base_model"])
model = WhisperForConditionalGeneration.from_pretrained(config["base_model"])
start_token = model.config.decoder_start_token_id
adapter = LoraConfig(
    r=config["lora_r"],
    lora_alpha=config["lora_alpha"],
    lora_dropout=0.05,
    bias="none",
    target_modules=["q_proj", "v_proj"],
)
model = get_peft_model(model, adapter)
model.print_trainable_parameters()


def to_features(sample):
    features = processor.feature_extractor(sample["audio"]["array"], sampling_rate=16000)
    return {
        "input_features": features.input_features[0],
        "labels": processor.tokenizer(sample["text"]).input_ids,
    }


def collate(batch):
    features = [{"input_features": sample["input_features"]} for sample in batch]
    inputs = processor.feature_extractor.pad(features, return_tensors="pt")
    padded = processor.tokenizer.pad([{"input_ids": sample["labels"]} for sample in batch], return_tensors="pt")
    labels = padded["input_ids"].masked_fill(padded["attention_mask"].ne(1), -100)
    # The model puts the start token in front of the labels itself.
    inputs["labels"] = labels[:, 1:] if (labels[:, 0] == start_token).all() else labels
    return inputs


dataset = Dataset.from_dict(
    {
        "audio": [sample["audio_path"] for sample in samples],
        "text": [sample["transcript"] for sample in samples],
    }
)
dataset = dataset.cast_column("audio", Audio(sampling_rate=16000))
dataset = dataset.map(to_features, remove_columns=["audio", "text"])

arguments = Seq2SeqTrainingArguments(
    output_dir=config["output_dir"],
    per_device_train_batch_size=config["batch_size"],
    gradient_accumulation_steps=config["gradient_accumulation"],
    learning_rate=config["learning_rate"],
    num_train_epochs=config["epochs"],
    fp16=torch.cuda.is_available(),
    logging_steps=10,
    save_steps=500,
    save_total_limit=2,
    report_to="none",
    remove_unused_columns=False,
    label_names=["labels"],
)
print("Training...")
trainer = Seq2SeqTrainer(model=model, args=arguments, train_dataset=dataset, data_collator=collate)
trainer.train(resume_from_checkpoint=config.get("resume_from"))

print("Merging LoRA weights...")
merged_dir = os.path.join(config["output_dir"], "merged")
model.merge_and_unload().save_pretrained(merged_dir)
processor.save_pretrained(merged_dir)
write_json(os.path.join(config["output_dir"], "result.json"), {"status": "done", "merged_dir": merged_dir})
print(f"Saved to {merged_dir}")
`;

/**
 * The file is read by position, so the order and width of each write are the format. Filters
 * stored as 201 by 80 are transposed to put the mel bins first.
 * `decoder.layers.0.encoder_attn.q_proj.weight` becomes
 * `decoder.blocks.0.cross_attn.query.weight`. Dimensions are written in reverse, and a convolution
 * bias of n values gets the shape (n, 1). Matrices are stored as 16-bit floats; vectors, those
 * biases and positional embeddings keep 32 bits, and the flag before the name must agree. Tokens
 * are turned back into raw bytes: a space, byte 32, appears in the vocabulary as character 288.
 */
export const CONVERT_SCRIPT = `"""Writes a merged Whisper model in the decoder's GGML format."""
import struct
${READ_CONFIG}
try:
    import numpy as np
    from transformers import WhisperForConditionalGeneration, WhisperProcessor
except ImportError as error:
    print(f"Missing: {error}", file=sys.stderr)
    sys.exit(1)

# Applied in order, these turn the checkpoint's tensor names into the decoder's.
RENAMES = [
    (".layers.", ".blocks."),
    (".self_attn_layer_norm.", ".attn_ln."),
    (".encoder_attn_layer_norm.", ".cross_attn_ln."),
    (".final_layer_norm.", ".mlp_ln."),
    (".self_attn.", ".attn."),
    (".encoder_attn.", ".cross_attn."),
    (".q_proj.", ".query."),
    (".k_proj.", ".key."),
    (".v_proj.", ".value."),
    (".out_proj.", ".out."),
    (".fc1.", ".mlp.0."),
    (".fc2.", ".mlp.2."),
    ("encoder.layer_norm.", "encoder.ln_post."),
    ("decoder.layer_norm.", "decoder.ln."),
    (".embed_tokens.", ".token_embedding."),
    (".embed_positions.weight", ".positional_embedding"),
]


def byte_of_character():
    """The tokenizer shows printable bytes as themselves and numbers the others from 256."""
    printable = [*range(33, 127), *range(161, 173), *range(174, 256)]
    others = [byte for byte in range(256) if byte not in printable]
    return {**{chr(byte): byte for byte in printable}, **{chr(256 + n): byte for n, byte in enumerate(others)}}


def write_ints(file, *values):
    file.write(struct.pack(f"<{len(values)}i", *values))


def write_tensor(file, name, tensor):
    for old, new in RENAMES:
        name = name.replace(old, new)
    data = tensor.float().numpy()
    is_conv_bias = name in ("encoder.conv1.bias", "encoder.conv2.bias")
    if is_conv_bias:
        data = data.reshape(-1, 1)
    is_half = data.ndim > 1 and not is_conv_bias and not name.endswith("positional_embedding")
    encoded = name.encode()
    write_ints(file, data.ndim, len(encoded), int(is_half), *reversed(data.shape))
    file.write(encoded)
    file.write(data.astype("<f2" if is_half else "<f4").tobytes())


print(f"Loading model from {config['model_dir']}...")
model = WhisperForConditionalGeneration.from_pretrained(config["model_dir"])
processor = WhisperProcessor.from_pretrained(config["model_dir"])
shape = model.config
filters = np.asarray(processor.feature_extractor.mel_filters, dtype="<f4")
if filters.shape[0] != shape.num_mel_bins:
    filters = filters.T
tokenizer = processor.tokenizer
tokens = tokenizer.convert_ids_to_tokens(list(range(tokenizer.eos_token_id)))
to_byte = byte_of_character()

output = config["output"]
with open(output, "wb") as file:
    write_ints(file, 0x67676D6C, shape.vocab_size)
    write_ints(file, shape.max_source_positions, shape.d_model, shape.encoder_attention_heads, shape.encoder_layers)
    write_ints(file, shape.max_target_positions, shape.d_model, shape.decoder_attention_heads, shape.decoder_layers)
    write_ints(file, shape.num_mel_bins, 1, *filters.shape)
    file.write(filters.tobytes())
    write_ints(file, len(tokens))
    for token in tokens:
        text = bytes(to_byte[character] for character in token)
        write_ints(file, len(text))
        file.write(text)
    # The output projection shares the token embedding, so it is not written.
    for name, tensor in model.model.state_dict().items():
        write_tensor(file, name, tensor)

size = os.path.getsize(output)
print(f"Wrote {output} ({size / 1e6:.0f} MB)")
write_json(output + ".result.json", {"status": "done", "output": output, "size": size})
`;

/**
 * The manager passes no durations, so the defaults of 0.5 to 30 seconds apply, both ends included:
 * 8000 samples at 16 kHz are kept and 7999 are skipped. Datasets name their text column
 * differently, hence the three lookups. Audio is clipped before scaling, because 1.2 times 32767
 * does not fit in 16 bits. Ids count kept samples only, so skipping leaves no gaps. The WAV is
 * written before its record, so a record that readSamples finds already has its audio. The
 * underscore in `_result.json` keeps that file out of the samples.
 */
export const PREPARE_SCRIPT = `"""Streams a public dataset into WAV files and sample records."""
${READ_CONFIG}
try:
    import numpy as np
    import soundfile
    from datasets import Audio, load_dataset
except ImportError as error:
    print(f"Missing: {error}", file=sys.stderr)
    print("Install: pip install datasets soundfile librosa", file=sys.stderr)
    sys.exit(1)

name, subset, split = config["hf_name"], config.get("hf_config"), config.get("split", "train")
folder, limit = config["output_dir"], config.get("sample_limit", 3000)
shortest, longest = config.get("min_duration_s", 0.5), config.get("max_duration_s", 30.0)
os.makedirs(folder, exist_ok=True)
print(f"Preparing {name} ({subset}, {split})...")
dataset = load_dataset(name, subset, split=split, streaming=True, trust_remote_code=False)

kept = skipped = 0
for sample in dataset.cast_column("audio", Audio(sampling_rate=16000)):
    if kept >= limit:
        break
    text = (sample.get("text") or sample.get("sentence") or sample.get("transcript") or "").strip()
    audio = sample["audio"]["array"] if sample.get("audio") is not None else []
    seconds = len(audio) / 16000
    if not text or not shortest <= seconds <= longest:
        skipped += 1
        continue
    sample_id = f"pub-{kept:06d}"
    path = os.path.join(folder, sample_id)
    soundfile.write(path + ".wav", (np.clip(audio, -1, 1) * 32767).astype(np.int16), 16000, subtype="PCM_16")
    record = {
        "id": sample_id,
        "audio_path": path + ".wav",
        "transcript": text,
        "duration_ms": int(seconds * 1000),
        "channel": "public-dataset",
        "speaker": "unknown",
        "source": name,
    }
    write_json(path + ".json", record)
    kept += 1
    if kept % 500 == 0:
        print(f"  Prepared {kept}/{limit} samples...")

result = {"status": "done", "samples": kept, "skipped": skipped, "output_dir": folder}
write_json(os.path.join(folder, "_result.json"), result)
print(f"Done: {kept} samples prepared, {skipped} skipped")
`;
